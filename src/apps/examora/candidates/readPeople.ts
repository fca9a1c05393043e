import { isEmail } from '#lib/email.ts'

export interface Person {
  name: string
  email: string
}

/** People as they are pasted from a table, a list or a letter: one in each line, each address once. */
export function readPeople(text: string): { people: Person[]; problems: string[] } {
  const people = new Map<string, Person>()
  const problems: string[] = []
  for (const line of text.split(/\r?\n/)) {
    if (!line.trim()) continue
    const email = line.match(/[^\s<>,;"\t]+@[^\s<>,;"\t]+/)?.[0] ?? ''
    if (!isEmail(email)) {
      problems.push(`There is no e-mail address in “${line.trim().slice(0, 60)}”.`)
      continue
    }
    const name = line
      .replace(email, '')
      .replace(/[<>"\t;,]+/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
    // The same address again, alone, takes nobody's name away.
    if (name || !people.has(email.toLowerCase()))
      people.set(email.toLowerCase(), { name: name || email.split('@')[0]!, email })
  }
  return { people: [...people.values()], problems }
}
