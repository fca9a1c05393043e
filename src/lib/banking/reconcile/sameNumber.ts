interface Told {
  description?: string | null
  reference?: string | null
}

/** The numbers of documents that a line names, as "INV-1001". */
const numbersIn = ({ description, reference }: Told): string[] =>
  `${description ?? ''} ${reference ?? ''}`.toUpperCase().match(/\p{L}{1,10}-?\d{3,}/gu) ?? []

/** Whether two lines name the same document, whatever they come to. */
export function namesSame(line: Told, other: Told): boolean {
  const numbers = new Set(numbersIn(line))
  return numbersIn(other).some((number) => numbers.has(number))
}
