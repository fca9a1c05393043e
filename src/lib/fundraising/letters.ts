import { readText } from '#lib/read.ts'
import type { FundraiseInvestor } from './records.ts'

/** One press sends no more letters than this. */
export const mostLetters = 300

export interface OutreachTemplate {
  id: string
  name: string
  category: string
  subject: string
  body: string
}

const letter = (...paragraphs: string[]) =>
  ['Hi {{name}},', ...paragraphs, 'Best,\n{{sender}}'].join('\n\n')
const bullets = (...lines: string[]) => lines.map((line) => `• ${line}`).join('\n')

/** Letters to begin with. What stands in brackets is for the founder to fill in, and nothing leaves with it. */
export const outreachTemplates: readonly OutreachTemplate[] = [
  {
    id: 't1',
    name: 'Cold Outreach',
    category: 'Outreach',
    subject: '{{company}} — {{tagline}}',
    body: letter(
      'I am a founder of {{company}}. We build {{tagline}}.',
      bullets(
        '[your revenue and how it grows]',
        '[a customer whom they know]',
        '[what nobody else can do]',
      ),
      'We are raising our {{round}}. Would you have 20 minutes for a call this week?',
    ),
  },
  {
    id: 't2',
    name: 'Follow-up #1',
    category: 'Follow-up',
    subject: 'Re: {{company}} — Quick follow-up',
    body: letter(
      'I would like to come back to my last letter. Since then:',
      bullets('[a new customer]', '[a product milestone]', '[who joined the team]'),
      'May I send you our deck and the financial model?',
    ),
  },
  {
    id: 't3',
    name: 'Post-Meeting Thank You',
    category: 'Follow-up',
    subject: 'Great meeting — {{company}} next steps',
    body: letter(
      'Thank you for the meeting about {{topic}}. As promised:',
      bullets('our deck', 'the financial model', 'access to the data room'),
      'Please ask whatever is open. I would also be glad to meet your partners.',
    ),
  },
  {
    id: 't4',
    name: 'Term Sheet Response',
    category: 'Closing',
    subject: 'Re: Term Sheet — {{company}} {{round}}',
    body: letter(
      'Thank you and {{firm}} for the term sheet. We would like to talk about three points:',
      '1. [valuation: what you suggest]\n2. [the board: what you suggest]\n3. [another term: what you suggest]',
      'When would a call suit you?',
    ),
  },
  {
    id: 't5',
    name: 'Closing Thank You',
    category: 'Closing',
    subject: 'Welcome aboard — {{company}} {{round}}',
    body: letter(
      'We are happy to have {{firm}} as an investor in {{company}}. The next steps:',
      bullets(
        'the closing documents, to be signed',
        'the details for the wire',
        'our investor updates',
      ),
      'Thank you for your trust. We look forward to building this with you.',
    ),
  },
]

export const outreachTemplateCategories: readonly string[] = [
  ...new Set(outreachTemplates.map(({ category }) => category)),
]

export interface LetterValues {
  company?: string
  tagline?: string
  round?: string
  sender?: string
  /** Where the investor opens the data room. */
  link?: string
}

/** The company as its letters name it; nothing while nobody has named it. */
export const companyIn = (
  facts: { company?: unknown },
  workspace: { name: string; is_named: boolean } | undefined,
): string => {
  const own = readText(facts.company, '')
  const isNamed = workspace && (workspace.is_named || !workspace.name.endsWith(' Workspace'))
  return own || (isNamed ? workspace.name : '')
}

/** A letter to one investor. What isn't known keeps its braces, and `letterProblem` names it. */
export function fillLetter(
  text: string,
  { name, firm }: Pick<FundraiseInvestor, 'name' | 'firm'>,
  values: LetterValues = {},
): string {
  const known: Record<string, string | undefined> = {
    ...values,
    name: name.trim().split(/\s+/)[0],
    firm: firm || 'your firm',
  }
  return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (sign, key: string) => known[key] || sign)
}

/** Names what is still to be filled in: it would go out as it stands. */
export function letterProblem(text: string): string | undefined {
  const open = new Set(text.match(/\{\{[^{}]*\}\}|\[[a-z][^\][\n]*\]/g))
  return open.size > 0 ? `Fill in ${[...open].join(', ')} first, or take it out.` : undefined
}
