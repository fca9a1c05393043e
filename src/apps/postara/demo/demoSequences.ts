/**
 * Expands compact tuples into the sequence objects that the demo shows, each with its steps. The
 * figures are written by hand and not computed from one another, so a change to one has to be
 * carried to the others. Start dates are counted back from the moment the module loads, which
 * keeps the samples looking recent.
 */
const day = 86_400_000
/**
 * Read once, so that every sequence counts its days back from the same instant.
 */
const began = Date.now()

type StepType = 'email' | 'follow_up' | 'reminder' | 'final'
/**
 * The trailing counts are sent, opened and answered, in that order. A draft's step leaves them out
 * and gets zeros.
 */
type Step = readonly [type: StepType, subject: string, delay: number, ...counts: number[]]

/**
 * The five figures go by position and must all be given, since the type accepts a shorter list. In
 * the first sample 12 replies from 48 people make the rate 25, and its steps' answers, 6, 4 and 2,
 * add up to the same 12.
 */
const sequence = (
  id: string,
  name: string,
  status: 'active' | 'paused' | 'draft' | 'completed',
  [enrolled, completed, replied, openRate, replyRate]: readonly number[],
  daysAgo: number,
  steps: readonly Step[],
) => ({
  id,
  name,
  status,
  enrolled: enrolled!,
  completed: completed!,
  replied: replied!,
  openRate: openRate!,
  replyRate: replyRate!,
  createdAt: new Date(began - daysAgo * day).toISOString(),
  steps: steps.map(([type, subject, delayDays, sent = 0, opened = 0, answered = 0], at) => ({
    id: `${id}-${at}`,
    type,
    subject,
    delayDays,
    sent,
    opened,
    replied: answered,
  })),
})
export type DemoSequence = ReturnType<typeof sequence>

/** Samples for whoever looks at the app without a mailbox. All of it is invented. */
export const demoSequences: readonly DemoSequence[] = [
  sequence('seq-1', 'New studios', 'active', [48, 21, 12, 64, 25], 34, [
    ['email', 'A calmer way to plan your fair', 0, 48, 33, 6],
    ['follow_up', 'Three stands that we liked', 3, 39, 24, 4],
    ['final', 'Shall I close your file?', 7, 30, 17, 2],
  ]),
  sequence('seq-2', 'After the demo', 'active', [26, 9, 11, 77, 42.3], 21, [
    ['email', 'What we spoke about', 0, 26, 22, 7],
    ['follow_up', 'The offer, with your changes', 2, 17, 12, 3],
    ['reminder', 'It holds until Friday', 5, 12, 8, 1],
    ['final', 'Until next time', 10, 10, 5, 0],
  ]),
  sequence('seq-3', 'Lapsed customers', 'paused', [60, 14, 5, 38, 8.3], 58, [
    ['email', 'What has changed since you left', 0, 60, 24, 4],
    ['follow_up', 'One month on us', 6, 22, 8, 1],
  ]),
  sequence('seq-4', 'Partners abroad', 'draft', [0, 0, 0, 0, 0], 4, [
    ['email', 'An idea for both of us', 0],
    ['follow_up', 'Did it reach you?', 4],
  ]),
  sequence('seq-5', 'Spring fair invitations', 'completed', [85, 54, 31, 71, 36.5], 120, [
    ['email', 'You are invited', 0, 85, 63, 19],
    ['reminder', 'Your place is kept', 5, 66, 45, 9],
    ['final', 'Doors open tomorrow', 9, 57, 37, 3],
  ]),
]
