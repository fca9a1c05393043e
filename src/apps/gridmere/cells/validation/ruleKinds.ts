interface RuleKind {
  label: string
  description: string
  /** The column types that can have it; all where it names none. */
  types?: readonly string[]
}

const texts = ['text', 'url', 'email', 'phone']
const figures = ['number', 'rating', 'progress', 'text']

export const ruleKinds: Readonly<Record<string, RuleKind>> = {
  required: { label: 'Required', description: 'No empty cells' },
  min: { label: 'Minimum', description: 'Not below a number', types: figures },
  max: { label: 'Maximum', description: 'Not above a number', types: figures },
  numberRange: { label: 'Number range', description: 'Between two numbers', types: figures },
  minLength: { label: 'Minimum length', description: 'At least so many characters', types: texts },
  maxLength: { label: 'Maximum length', description: 'At most so many characters', types: texts },
  regex: { label: 'Pattern', description: 'Matches a regular expression', types: texts },
  unique: {
    label: 'Unique',
    description: 'No value twice',
    types: [...texts, 'number', 'date', 'select'],
  },
  email: { label: 'E-mail', description: 'An e-mail address', types: ['text', 'email'] },
  url: { label: 'URL', description: 'A web address', types: ['text', 'url'] },
  dateAfter: { label: 'After a date', description: 'Later than a day', types: ['date', 'text'] },
  dateBefore: {
    label: 'Before a date',
    description: 'Earlier than a day',
    types: ['date', 'text'],
  },
  customList: { label: 'List of values', description: 'One of the values given', types: texts },
}

/** The kinds that a column can still get: each once. */
export const kindsFor = (type: string, held: readonly string[]) =>
  Object.entries(ruleKinds).filter(
    ([kind, { types }]) => !held.includes(kind) && (types?.includes(type) ?? true),
  )
