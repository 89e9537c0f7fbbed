/** The server asks for as many, and says so less quickly. */
const fewestCharacters = 10

export const isPasswordLongEnough = (password: string) => password.length >= fewestCharacters
