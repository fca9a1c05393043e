/** What a meeting can be summed up as, and what a model is asked for. */
export const summaryKinds = {
  overview: {
    label: 'Overview',
    task: 'Sum up the meeting in a few short paragraphs: what it was about, and what came of it.',
  },
  minutes: {
    label: 'Minutes',
    task: 'Write minutes: one heading for each topic, below it what was said in short points.',
  },
  decisions: {
    label: 'Decisions',
    task: 'List the decisions that were made, each with its reason where one was given. Where none was made, say so.',
  },
  questions: {
    label: 'Open questions',
    task: 'List the questions that were left open, and who was to answer them. Where there are none, say so.',
  },
  email: {
    label: 'Follow-up email',
    task: 'Write a short, friendly email to those who took part, with what was agreed and what comes next.',
  },
} as const

export type SummaryKind = keyof typeof summaryKinds

export const summaryLabel = (kind: string): string =>
  (summaryKinds as Partial<Record<string, { label: string }>>)[kind]?.label ?? 'Summary'
