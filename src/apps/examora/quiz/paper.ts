/** A test as candidates get it. What is right is never in it. */
export interface Paper {
  minutes: number | null
  sections: { id: string; title: string; questions: PaperQuestion[] }[]
}

export interface PaperQuestion {
  id: string
  type: string
  /** How it is answered. */
  kind: 'choice' | 'number' | 'matrix' | 'ranking' | 'scale' | 'written'
  points: number
  isMultiple: boolean
  content: {
    text: string
    image?: string
    /** What the picture shows, for whoever can't see it. */
    alt?: string
    columns?: string[]
    /** What the ends of a scale mean. */
    low?: string
    high?: string
    language?: string
    starter_code?: string
    examples?: { input: string; expected_output: string; description?: string }[]
  }
  options: { id: string; label: string }[]
}

export interface Given {
  answer: unknown
  isFlagged: boolean
}

export function isAnswered({ answer }: Partial<Given> = {}): boolean {
  if (answer === undefined || answer === null) return false
  if (typeof answer === 'number') return true
  if (typeof answer === 'string') return answer.trim() !== ''
  if (Array.isArray(answer)) return answer.length > 0
  const { text } = answer as { text?: string }
  return text === undefined ? Object.keys(answer).length > 0 : text.trim() !== ''
}
