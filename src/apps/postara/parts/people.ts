/** A name for somebody of whom only the address is known: "Ann Lee" for "ann.lee@example.com". */
export function displayNameOf(email: string): string {
  const words = (email.split('@')[0] || email)
    .split(/[._+-]+/)
    .filter((word) => /\p{L}/u.test(word))
  const name = words.map((word) => word[0]!.toUpperCase() + word.slice(1)).join(' ')
  return name || email
}

const colors = [
  '#2563eb',
  '#7c3aed',
  '#be185d',
  '#b91c1c',
  '#b45309',
  '#15803d',
  '#0f766e',
  '#0369a1',
]

/** The same for an address wherever it stands. */
export function colorOf(email: string): string {
  let sum = 0
  for (const letter of email.toLowerCase()) sum = (sum * 31 + letter.codePointAt(0)!) >>> 0
  return colors[sum % colors.length]!
}

export const initialsOf = (name: string): string => {
  const words = name.trim().split(/\s+/)
  return [words[0], words.length > 1 ? words.at(-1) : undefined]
    .map((word) => [...(word ?? '')][0] ?? '')
    .join('')
    .toUpperCase()
}
