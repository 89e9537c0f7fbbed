interface CoverData { title: string, author: string | null, coverUrl: string | null, coverTint: string | null }

/** Props of `BookCover` for a book. */
export const coverProps = ({ title, author, coverUrl, coverTint }: CoverData) =>
  ({ title, author, src: coverUrl, tint: coverTint })
