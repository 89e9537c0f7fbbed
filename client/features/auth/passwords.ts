/** The server has the same limit. Checking it here shows the error at once. */
const minCharacters = 10

export const isPasswordLongEnough = (password: string) => password.length >= minCharacters
