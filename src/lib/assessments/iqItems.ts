/** A small sum to practise with. It measures nobody. */
export interface PracticeItem {
  id: string
  text: string
  options: string[]
  correctIndex: number
}

const draw = () => 1 + Math.floor(Math.random() * 20)

function itemOf(domain: string, p: number, q: number): [text: string, value: number] {
  if (domain === 'Pattern') return [`What comes next: ${p}, ${p + q}, ${p + 2 * q}, ?`, p + 3 * q]
  if (domain === 'Numerical') return [`If x = ${p} and y = ${q}, what is x + y?`, p + q]
  if (domain === 'Verbal') return [`"${p}" is to "${2 * p}" as "${q}" is to ?`, 2 * q]
  if (domain === 'Memory') return [`Remember: ${p}, ${q}, ${p + q}. What was the sum?`, p + q]
  return [`Solve: ${p} + ${q} = ?`, p + q]
}

export const generateIqItems = (domain: string, count: number): PracticeItem[] =>
  Array.from({ length: count }, (_, k) => {
    const [text, value] = itemOf(domain, draw(), draw())
    const options = [value, value + 2, value - 1, value + 5]
      .map((option) => ({ option, place: Math.random() }))
      .sort((a, b) => a.place - b.place)
      .map(({ option }) => option)
    return {
      id: `${domain}-q${k}`,
      text,
      options: options.map(String),
      correctIndex: options.indexOf(value),
    }
  })
