/*
 * Expands short descriptions into envelopes with their signers and audit steps. There is no store
 * here: every call of sampleEnvelopes builds new objects, with dates counted from that moment. Ids
 * of the envelope, document, matter and signers all derive from the matter's short name.
 */
import type { EnvelopeSigner, EnvelopeStep, LegalEnvelope } from '../envelopes.ts'

/**
 * Moves by whole days, then sets the hour in UTC, so the time of day doesn't depend on when it
 * runs. Negative days lie ahead, and an hour above 23 rolls into the next day.
 */
const at = (days: number, hour = 9) => {
  const moment = new Date(Date.now() - days * 86_400_000)
  moment.setUTCHours(hour, 0, 0, 0)
  return moment.toISOString()
}

/**
 * Mind the directions: created and daysAgo count back from today, ends counts forward, so -80
 * ended eighty days ago.
 */
interface SampleEnvelope {
  matter: string
  document: string
  status: string
  message?: string
  created: number
  /** Days until it ends. */
  ends: number
  signers: [name: string, status: EnvelopeSigner['status'], daysAgo?: number][]
  /**
   * Written oldest first, because the last step gives a completed envelope its completion day.
   */
  audit: [action: string, actor: string, daysAgo: number, detail?: string][]
}

/**
 * One envelope for each matter, or their ids would clash.
 */
const listed: SampleEnvelope[] = [
  {
    matter: 'lease',
    document: 'Extension of the lease',
    status: 'partial',
    message: 'Please sign before the end of the month.',
    created: 5,
    ends: 9,
    signers: [
      ['Tidewater Logistics', 'signed', 3],
      ['Quayside Estates', 'pending'],
    ],
    audit: [
      ['Created', 'Mara Lindqvist', 5],
      ['Sent for signing', 'Mara Lindqvist', 5],
      ['Signed', 'Tidewater Logistics', 3],
      ['Reminder sent', 'System', 1, 'To Quayside Estates'],
    ],
  },
  {
    matter: 'archive',
    document: 'Settlement agreement',
    status: 'completed',
    created: 96,
    ends: -80,
    signers: [
      ['Quayside Estates', 'signed', 93],
      ['Salt & Stone Ltd', 'signed', 90],
    ],
    audit: [
      ['Created', 'Jonah Adeyemi', 96],
      ['Sent for signing', 'Jonah Adeyemi', 96],
      ['Signed', 'Quayside Estates', 93],
      ['Completed', 'Salt & Stone Ltd', 90],
    ],
  },
  {
    matter: 'merger',
    document: 'Confidentiality agreement',
    status: 'pending',
    created: 1,
    ends: 13,
    signers: [
      ['Alder Foods', 'pending'],
      ['Fernhill Dairy', 'pending'],
      ['Owen Fernhill', 'pending'],
    ],
    audit: [
      ['Created', 'Priya Raman', 1],
      ['Sent for signing', 'Priya Raman', 1],
    ],
  },
  {
    matter: 'dismissal',
    document: 'Offer to settle',
    status: 'expired',
    created: 40,
    ends: -10,
    signers: [
      ['Cobalt Foundries', 'declined', 22],
      ['Ravi Menon', 'pending'],
    ],
    audit: [
      ['Created', 'Priya Raman', 40],
      ['Declined', 'Cobalt Foundries', 22, 'The amount is too high.'],
      ['Expired', 'System', 10],
    ],
  },
]

/**
 * ends is negated for at, so 9 becomes nine days ahead. Only a signer who signed gets a signing
 * time; the 22 days of the one who declined are dropped. Letters are all that stays of a name in
 * the email, so 'Salt & Stone Ltd' gives 'saltstoneltd'. Audit steps are set an hour apart from
 * 09:00, which keeps steps of the same day in order.
 */
export const sampleEnvelopes = (): (LegalEnvelope & { audit: EnvelopeStep[] })[] =>
  listed.map(({ matter, document, status, message, created, ends, signers, audit }) => ({
    id: `sample-envelope-${matter}`,
    document,
    documentId: `sample-document-${matter}`,
    matterId: `sample-${matter}`,
    status,
    createdAt: at(created),
    expiresAt: at(-ends),
    completedAt: status === 'completed' ? at(audit.at(-1)?.[2] ?? 0) : null,
    message: message ?? null,
    file: null,
    signers: signers.map(([name, state, days], n) => ({
      id: `sample-signer-${matter}-${n}`,
      name,
      email: `office@${name.toLowerCase().replace(/[^a-z]+/g, '')}.example`,
      status: state,
      signedAt: state === 'signed' && days !== undefined ? at(days) : null,
    })),
    audit: audit.map(([action, actor, days, detail], n) => ({
      action,
      actor,
      timestamp: at(days, 9 + n),
      ...(detail && { detail }),
    })),
  }))
