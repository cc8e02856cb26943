/** Opacity and transforms can be animated without the thread that runs the application's logic. */
export const NATIVE_DRIVER = true;
