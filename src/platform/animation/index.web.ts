/** Browsers have no such driver, and would say so in the console each time. */
export const NATIVE_DRIVER = false;
