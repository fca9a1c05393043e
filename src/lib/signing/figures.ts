import { readList, readNumber, readObject, readText } from '../read.ts'

type Counts = Record<string, number>

interface TopPerson {
  name: string
  email: string
  agreements: number
  signed: number
}

/** What `inkseal_figures` counts of what happened in a period. */
export interface Figures {
  made: number
  sent: number
  /** Of those sent in the period, how many are completed by now. */
  sentCompleted: number
  /** How agreements ended in the period; of those made or sent in it, how many are on their way. */
  statuses: Counts
  types: Counts
  signedPdfs: number
  /** Averages are null where there is nothing to take one of. */
  turnaroundDays: number | null
  signers: { asked: number; opened: number; agreed: number; signed: number; reminders: number }
  people: number
  repeatPeople: number
  topPeople: TopPerson[]
  /** In days: until it was sent, until a signer opened it, and from there to the signature. */
  steps: { prepare: number | null; open: number | null; sign: number | null }
  firstActionDays: number | null
  /** Signers by how long they took: below 1, 24, 72 and 168 hours, and longer. */
  responses: number[]
  events: number
  actions: Counts
  identityChecks: number
  places: Counts
}

const counts = (value: unknown): Counts =>
  Object.fromEntries(Object.entries(readObject(value)).map(([key, n]) => [key, readNumber(n, 0)]))
const average = (value: unknown): number | null => (typeof value === 'number' ? value : null)

export function readFigures(answer: unknown): Figures {
  const all = readObject(answer)
  const signers = readObject(all.signers)
  const steps = readObject(all.steps)
  const number = (value: unknown) => readNumber(value, 0)
  const hours = counts(all.response_hours)
  return {
    made: number(all.made),
    sent: number(all.sent),
    sentCompleted: number(all.sent_completed),
    statuses: counts(all.statuses),
    types: counts(all.types),
    signedPdfs: number(all.signed_pdfs),
    turnaroundDays: average(all.turnaround_days),
    signers: {
      asked: number(signers.asked),
      opened: number(signers.opened),
      agreed: number(signers.agreed),
      signed: number(signers.signed),
      reminders: number(signers.reminders),
    },
    people: number(all.people),
    repeatPeople: number(all.repeat_people),
    topPeople: readList(all.top_people).map((person) => {
      const { name, email, agreements, signed } = readObject(person)
      return {
        name: readText(name, ''),
        email: readText(email, ''),
        agreements: number(agreements),
        signed: number(signed),
      }
    }),
    steps: {
      prepare: average(steps.prepare),
      open: average(steps.open),
      sign: average(steps.sign),
    },
    firstActionDays: average(all.first_action_days),
    // The first bucket holds clocks that ran backwards.
    responses: [(hours[0] ?? 0) + (hours[1] ?? 0), ...[2, 3, 4, 5].map((n) => hours[n] ?? 0)],
    events: number(all.events),
    actions: counts(all.actions),
    identityChecks: number(all.identity_checks),
    places: counts(all.places),
  }
}
