/** What the writing help can do with a text, in the order in which it is offered. */
export const writingActions = {
  improve: 'Improve writing',
  correct: 'Correct spelling and grammar',
  shorten: 'Make shorter',
  expand: 'Say more',
  simplify: 'Use plain words',
  formal: 'Make more formal',
  friendly: 'Make friendlier',
  summarize: 'Summarize',
  continue: 'Continue writing',
} as const

export type WritingAction = keyof typeof writingActions
