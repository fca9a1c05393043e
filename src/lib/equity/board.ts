import { type Day, daysBetween, readDay } from '#lib/day.ts'
import { isObject, readFilled, readList } from '#lib/read.ts'

export type BoardTerm = { state: 'running' | 'ending' | 'expired'; daysLeft: number }

const warningDays = 90

/** How near the end of a director's term is; nothing for a term without an end. */
export function boardTerm(termEnd: Day | null, today: Day): BoardTerm | undefined {
  const end = readDay(termEnd)
  if (!end) return undefined
  const daysLeft = daysBetween(today, end)
  const state = daysLeft < 0 ? 'expired' : daysLeft <= warningDays ? 'ending' : 'running'
  return { state, daysLeft }
}

/** How many of the directors have to agree, by the rule that the company set. */
export const votesNeeded = {
  simple_majority: (directors: number) => Math.floor(directors / 2) + 1,
  two_thirds: (directors: number) => Math.ceil((directors * 2) / 3),
  three_quarters: (directors: number) => Math.ceil((directors * 3) / 4),
  unanimous: (directors: number) => directors,
}

/** Someone who is asked to sign a consent. */
export type ConsentSigner = {
  name: string
  email?: string
  signed_at: string | null
}

export const readConsentSigners = (stored: unknown): ConsentSigner[] =>
  readList(stored)
    .filter(isObject)
    .map(({ name, email, signed_at }) => {
      const address = readFilled(email)
      return {
        name: readFilled(name) ?? '',
        ...(address && { email: address }),
        signed_at: readFilled(signed_at) ?? null,
      }
    })

export interface BoardConsentForm {
  title: string
  description: string
  subject_type: string
  subject_id: string | null
  status: string
  effective_date: string
  body_markdown: string
  document_url: string
  required_signers: number
  signers: { signed_at?: string | null }[]
}

/** The row of a consent; `meta` isn't part of the form and stays as it is stored. */
export function readBoardConsent(form: BoardConsentForm) {
  const filled = (text: string) => text.trim() || null
  const hasSubject = !['company', 'other'].includes(form.subject_type)
  return {
    title: form.title.trim(),
    description: filled(form.description),
    subject_type: form.subject_type,
    subject_id: hasSubject ? form.subject_id || null : null,
    status: form.status,
    effective_date: form.effective_date || null,
    body_markdown: filled(form.body_markdown),
    document_url: filled(form.document_url),
    required_signers: form.required_signers,
    signers: form.signers,
  }
}

/** "1/3" of the signatures that a consent needs; nothing when it needs none. */
export const signerCount = ({
  required_signers: required,
  signers,
}: Pick<BoardConsentForm, 'required_signers' | 'signers'>): string | undefined =>
  required > 0 ? `${signers.filter((signer) => signer.signed_at).length}/${required}` : undefined
