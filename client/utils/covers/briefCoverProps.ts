interface Brief { title: string, author: string | null, coverUrl: string | null, coverTint: string | null }

/** Props of `BookCover` for a book of which only a short form is known, such as a `BookBrief`. */
export const briefCoverProps = ({ title, author, coverUrl, coverTint }: Brief) =>
  ({ title, author, src: coverUrl, tint: coverTint })
