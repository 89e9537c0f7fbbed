/** All texts of this language, in one download. */
export default import.meta.glob('./*.json', { import: 'default', eager: true })
