/** Names that other programs know this application by. They never change, and stand nowhere else. */
export const URL_SCHEME = 'zavoruzazu';
export const ROOT_COMPONENT_NAME = 'ZavoruzAZU';
export const APPLICATION_ID = 'com.corvath.vpn';
