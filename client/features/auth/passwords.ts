/** The server asks for as many, and says so less quickly. */
const minCharacters = 10

export const isPasswordLongEnough = (password: string) => password.length >= minCharacters
