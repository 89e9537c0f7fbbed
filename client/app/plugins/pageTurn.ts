/** Turns the page from one screen to the next. */
export function pageTurn() {}
