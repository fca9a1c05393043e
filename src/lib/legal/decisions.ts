/** "Smith v. Jones", "In re Umbra", "347 U.S. 483", "[2019] UKSC 5": how a text names what courts have decided. */
const word = String.raw`\p{Lu}[\p{L}\p{N}.'’&-]*`
const name = `${word}(?:,? (?:(?:of|and|the|de|van|von|&) ){0,2}${word}){0,6}`
const decisions = new RegExp(
  [
    String.raw`(?<!\p{L})${name} vs?\.? ${name}`,
    `(?:In re|Ex parte|Re) ${name}`,
    String.raw`\bR \([^)]{1,100}\) v\.? ${name}`,
    // The file numbers by which many courts are quoted: "VIII ZR 123/19", "C-131/12", "4A_123/2020", "14-12.345".
    String.raw`\b(?:(?:[IVX]+|\d{1,2}) )?[A-Z][A-Za-z]{1,5} \d+\/\d{2}\b`,
    String.raw`\b[Nn]o\. \d{3,6}\/\d{2}\b`,
    String.raw`\b\d{1,4} (?:[A-Z][\w.]{0,15} ?){1,4}(?:\dd|\dth)? ?\d{1,5}\b`,
    String.raw`\[\d{4}\] (?:\d+ )?[A-Z][A-Za-z]+(?: [A-Z][a-z]+)? \d+`,
    String.raw`\b[CTF][-‑]\d+\/\d{2}\b`,
    String.raw`\b\d[A-Z]_\d+\/\d{4}\b`,
    String.raw`\b\d{2}[-‑]\d{2}[. ]\d{3}\b`,
    String.raw`\bECLI(?::[\w.]+){4}`,
    String.raw`\b[A-Z]{2,6}(?:-[A-Z]+)? \d{4}, \d+\b`,
    String.raw`\b\d{4} [A-Z]{3,6} \d+\b`,
  ].join('|'),
  'gu',
)

/** Words that lead to a decision and are no part of its name. */
const signals = /^(?:(?:see|also|compare|but|accord|under|per|as|in(?! re\b)) )+/i

const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/** The decisions that a text names, each once. */
export const decisionsIn = (text: string): string[] => [
  ...new Map(
    (text.match(decisions) ?? []).map((found) => {
      const decision = found
        .trim()
        .replace(signals, '')
        .replace(/[.,;]$/, '')
      return [plain(decision), decision]
    }),
  ).values(),
]

/** Whether words stand in a text, whatever its line ends, marks and capitals. */
export const standsIn = (words: string, text: string): boolean => {
  const sought = plain(words)
  return sought !== '' && ` ${plain(text)} `.includes(` ${sought} `)
}
