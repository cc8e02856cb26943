/** The screens draw their own. The library would load and create one for each even if it's never shown. */
export const WITHOUT_HEADER = { headerShown: false, header: () => null };
