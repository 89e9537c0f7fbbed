/** Tells the server the device's time zone. */
export function timeZone() {}
