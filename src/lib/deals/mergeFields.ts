/*
 * Holds the fields that mail templates may use, a few templates to start with, and the code that
 * checks and fills them. The check works on the raw text and answers with a message or nothing;
 * filling swaps the fields for values of one deal. The list of fields and the table of values
 * inside the filling must name the same keys: one that is only in the list would be offered and
 * pass the check, yet stay unfilled.
 */
import type { Deal, Stage } from './deal.ts'

/** What templates of mails may hold, as the picker lists it. */
export const emailMergeFields = [
  { key: '{deal.title}', label: 'Deal Title', group: 'Deal' },
  { key: '{deal.value}', label: 'Deal Value', group: 'Deal' },
  { key: '{deal.stage}', label: 'Current Stage', group: 'Deal' },
  { key: '{deal.probability}', label: 'Probability', group: 'Deal' },
  { key: '{deal.closeDate}', label: 'Close Date', group: 'Deal' },
  { key: '{deal.company}', label: 'Company', group: 'Deal' },
  { key: '{contact.name}', label: 'Contact Name', group: 'Contact' },
  { key: '{contact.email}', label: 'Contact Email', group: 'Contact' },
  { key: '{contact.firstName}', label: 'First Name', group: 'Contact' },
  { key: '{sender.name}', label: 'Your Name', group: 'Sender' },
  { key: '{today}', label: "Today's Date", group: 'Other' },
] as const

/** Names what looks like a field, such as "{deal.discount}", and is none: it would go out as it stands. */
export function mergeFieldProblem(text: string): string | undefined {
  // Finds a pair of words joined by a dot in single braces, and anything in double braces. A lone
  // word such as "{name}" is not looked at. Without a match the set is empty, and repeated fields
  // are named once.
  const signs = new Set(text.match(/\{\w+\.\w+\}|\{\{[^{}]+\}\}/g))
  for (const { key } of emailMergeFields) signs.delete(key)
  return signs.size > 0
    ? `Nothing fills in ${[...signs].join(', ')}: your customer would read it so.`
    : undefined
}

export interface EmailTemplate {
  id: string
  name: string
  subject: string
  body: string
  createdAt: string
}

/**
 * Taken once when the module loads, so all starter templates share it.
 */
const createdAt = new Date().toISOString()
/**
 * The closing words come first in the arguments but last in the letter, above the sender; blank
 * lines part the paragraphs.
 */
const letter = (close: string, ...paragraphs: string[]) =>
  ['Hi {contact.firstName},', ...paragraphs, `${close}\n{sender.name}`].join('\n\n')

export const starterEmailTemplates: readonly EmailTemplate[] = [
  {
    id: 'tpl-follow-up',
    name: 'Follow Up',
    subject: 'Following up on {deal.title}',
    body: letter(
      'Best regards,',
      'I wanted to follow up on our conversation about {deal.title}. I think it could be a good fit for {deal.company}.',
      'Would you have time for a quick call this week to talk about the next steps?',
    ),
    createdAt,
  },
  {
    id: 'tpl-proposal',
    name: 'Proposal Send',
    subject: 'Proposal for {deal.title} - {deal.company}',
    body: letter(
      'Best regards,',
      'Thank you for taking the time to discuss {deal.title}. Our proposal is attached.',
      'Key highlights:\n- Investment: {deal.value}\n- Timeline: To be confirmed',
      'Please ask if anything is open. I look forward to working together.',
    ),
    createdAt,
  },
  {
    id: 'tpl-check-in',
    name: 'Check In',
    subject: 'Checking in - {deal.title}',
    body: letter(
      'Best,',
      'I hope you are well. I wanted to check in on {deal.title} and see whether I can help with anything.',
      'We had planned to finish by {deal.closeDate}. Does that still work for you?',
      'I look forward to hearing from you.',
    ),
    createdAt,
  },
]

interface Filling {
  deal: Pick<
    Deal,
    | 'title'
    | 'value'
    | 'currency'
    | 'stageId'
    | 'probability'
    | 'expectedCloseDate'
    | 'companyName'
    | 'contactName'
    | 'contactEmail'
  >
  stages: readonly Pick<Stage, 'id' | 'name'>[]
  /** Who writes. */
  sender: string
  today: string
  /** As the workspace writes them. */
  money: (value: number, currency: string) => string
  writeDay: (day: string) => string
}

/** Fills the fields of a template from a deal; other braces stay. */
export function fillMergeFields(
  text: string,
  { deal, stages, sender, today, money, writeDay }: Filling,
): string {
  // An unknown stage or an empty close date gives an empty text, and writeDay is not called for
  // the latter. A contact name that starts with a space has an empty first part, so the whole name
  // is used instead.
  const values: Record<string, string> = {
    '{deal.title}': deal.title,
    '{deal.value}': money(deal.value, deal.currency),
    '{deal.stage}': stages.find(({ id }) => id === deal.stageId)?.name ?? '',
    '{deal.probability}': `${deal.probability}%`,
    '{deal.closeDate}': deal.expectedCloseDate && writeDay(deal.expectedCloseDate),
    '{deal.company}': deal.companyName,
    '{contact.name}': deal.contactName,
    '{contact.email}': deal.contactEmail,
    '{contact.firstName}': deal.contactName.split(' ')[0] || deal.contactName,
    '{sender.name}': sender,
    '{today}': writeDay(today),
  }
  // The ?? lets an empty value clear its field, while an unknown key is put back as it was. Values
  // are not searched again, so braces in a deal's title stay. As a function gives the replacement,
  // a "$" in an amount has no special meaning.
  return text.replace(/\{[a-z]+(?:\.[a-zA-Z]+)?\}/g, (key) => values[key] ?? key)
}
