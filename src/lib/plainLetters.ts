/** Letters that Unicode doesn't take apart into a plain letter and its mark. */
const plain: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
}

/** "Søren Łuk" becomes "Soren Luk". Accents stay: `normalize('NFKD')` parts them from their letters. */
export const toPlainLetters = (text: string): string =>
  text.replace(/[ßæœøłđðþı]/giu, (letter) => {
    const small = letter.toLowerCase()
    const written = plain[small] ?? letter
    return letter === small ? written : written.charAt(0).toUpperCase() + written.slice(1)
  })
