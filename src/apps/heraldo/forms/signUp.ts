import { readObject, readText } from '#lib/read.ts'

/** A form as its visitors get it. */
export interface OpenForm {
  id: string
  type: string
  company: string
  texts: unknown
  fields: {
    name: string
    label: string | null
    type: string | null
    options: string[] | null
    is_required: boolean
  }[]
}

const usualTexts = {
  heading: 'Stay in touch',
  text: 'News from us, now and then. You can leave at any time.',
  button: 'Sign up',
  thanks: 'Thank you. You will hear from us.',
  confirm: 'Almost there: please look into your inbox and confirm that it is you.',
  color: '#e11d48',
  // What the usual fields are called, by their names.
  email: 'Email',
  first_name: 'First name',
  last_name: 'Last name',
  phone: 'Phone',
}

/** What every reader has, beside the workspace's own fields. */
export const usualFields = (['email', 'first_name', 'last_name', 'phone'] as const).map((name) => ({
  name,
  label: usualTexts[name],
}))

export type FormTexts = typeof usualTexts

/** What was written for a form, with what is usual where nobody has written yet. */
export const writtenTexts = (texts: unknown): FormTexts => {
  const held = readObject(texts)
  return Object.fromEntries(
    Object.entries(usualTexts).map(([key, usual]) => [key, readText(held[key], usual)]),
  ) as FormTexts
}

/** What a form says to its visitors. It can do without a heading and a text, but not without the others. */
export const formTexts = (texts: unknown): FormTexts => {
  const { heading, text, ...others } = writtenTexts(texts)
  const said = Object.entries(others).filter(([, value]) => value.trim())
  return { ...usualTexts, heading, text, ...Object.fromEntries(said) }
}

/** A field that people don't see and programs fill in. No field of a workspace can have such a name. */
export const trapField = 'your-website'

const kinds: Record<string, { type: string; autoComplete?: string }> = {
  email: { type: 'email', autoComplete: 'email' },
  first_name: { type: 'text', autoComplete: 'given-name' },
  last_name: { type: 'text', autoComplete: 'family-name' },
  phone: { type: 'tel', autoComplete: 'tel' },
}

export const inputKind = (name: string, type: string | null) =>
  kinds[name] ??
  // 49.90 is a number, too.
  (type === 'number' ? { type, step: 'any' } : { type: type === 'date' ? type : 'text' })

/** Black or white, whichever is easier to read on a colour. */
export function inkOn(color: string): string {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map(
    (at) => (Number.parseInt(color.slice(at, at + 2), 16) / 255) ** 2.2,
  )
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 0.18 ? '#000000' : '#ffffff'
}
