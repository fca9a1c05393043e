/** What is wrong with a list of addresses with commas between them, if anything. */
export const recipientsMistake = (text: string): string | undefined =>
  text
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean)
    .every((piece) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(piece))
    ? undefined
    : 'One or more email addresses are invalid'
