/*
 * Reads the papers that went out for signing and the steps each went through. `useEnvelopes` joins
 * documents, envelopes and signers into one `LegalEnvelope` each and brings the raw statuses down
 * to a few words. `useEnvelopeSteps` takes such an envelope, since it needs both its id and its
 * signers to name who acted. Samples skip the database in both hooks.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { isObject, readFilled, readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { isSample } from './sampled.ts'
import { sampleEnvelopes } from './samples/envelopes.ts'

export interface EnvelopeSigner {
  id: string
  name: string
  email: string
  status: 'signed' | 'pending' | 'declined'
  signedAt: string | null
}

export interface EnvelopeStep {
  action: string
  actor: string
  timestamp: string
  detail?: string
}

/** A paper that was sent out to be signed. */
export interface LegalEnvelope {
  /**
   * The id of the envelope, by which its steps are found; the document that was sent has
   * `documentId`.
   */
  id: string
  document: string
  documentId: string
  matterId: string | null
  status: string
  createdAt: string
  expiresAt: string | null
  completedAt: string | null
  message: string | null
  /** Where the file lies: the signed one once everybody has signed. */
  file: string | null
  /**
   * In the order of their `order_position`.
   */
  signers: EnvelopeSigner[]
}

/**
 * `completed` counts as signed, and a word that isn't known here counts as pending, so the screen
 * deals with three cases only.
 */
const signerStatus = (status: string): EnvelopeSigner['status'] =>
  status === 'signed' || status === 'completed'
    ? 'signed'
    : status === 'declined'
      ? 'declined'
      : 'pending'

/** An agreement that somebody has signed already is "partial"; one that only went out waits. */
export const envelopeStatus = (status: string, signers: readonly EnvelopeSigner[]): string =>
  ['sent', 'pending', 'in_progress'].includes(status)
    ? signers.some((signer) => signer.status === 'signed')
      ? 'partial'
      : 'pending'
    : status

/**
 * `!inner` leaves out documents that never went out; without it they would come back with null for
 * the envelope, and the reading below would fail on them.
 */
const columns = `id, title, matter_id, inkseal_documents!inner (id, status, message, created_at, expires_at,
  completed_at, file_url, signed_file_url, inkseal_signers (id, name, email, status, signed_at, order_position))`

/** The papers of all matters that went out, newest first. */
export function useEnvelopes(scopeId: string | undefined) {
  const own = isSample(scopeId) ? undefined : scopeId
  useLiveRows(['inkseal_documents'], 'workspace_id', own)
  const query = useQuery(
    tableQuery<LegalEnvelope[]>({
      key: ['juriva-envelopes', own ?? null],
      tables: ['juriva_documents', 'inkseal_documents', 'inkseal_signers'],
      enabled: Boolean(own),
      read: async (signal) => {
        // The limit applies to documents by their last change, so the 200 are those touched most
        // recently, not those sent most recently.
        const found = dataOf(
          await supabase
            .from('juriva_documents')
            .select(columns)
            .eq('workspace_id', own ?? '')
            .order('updated_at', { ascending: false })
            .limit(200)
            .abortSignal(signal),
        )
        // Each document brings one envelope as an object, not a list, hence the plain renaming to
        // `sent`.
        return (found ?? []).map(({ inkseal_documents: sent, ...document }) => {
          // Sorted before the mapping, which drops `order_position`. The mapped signers also
          // decide the status: for a paper that is `sent`, one signed and one pending signer make
          // it `partial`.
          const signers = sent.inkseal_signers
            .toSorted((a, b) => a.order_position - b.order_position)
            .map(({ id, name, email, status, signed_at }) => ({
              id,
              name,
              email,
              status: signerStatus(status),
              signedAt: signed_at,
            }))
          return {
            id: sent.id,
            document: document.title,
            documentId: document.id,
            matterId: document.matter_id,
            status: envelopeStatus(sent.status, signers),
            createdAt: sent.created_at,
            expiresAt: sent.expires_at,
            completedAt: sent.completed_at,
            message: sent.message,
            file: sent.signed_file_url ?? sent.file_url,
            signers,
          }
        })
      },
    }),
  )
  if (!isSample(scopeId)) return query
  // `audit` is taken off, so that a sample has the same fields as an envelope that was read.
  return {
    data: sampleEnvelopes().map(({ audit: _, ...envelope }) => envelope),
    error: null,
    refetch: () => undefined,
  }
}

/** What happened to an envelope, oldest first. */
export function useEnvelopeSteps({ id, signers }: LegalEnvelope) {
  // Keyed by the envelope's id alone: the signers only supply names, and other signers don't cause
  // a new reading.
  const query = useQuery(
    tableQuery<EnvelopeStep[]>({
      key: ['juriva-envelope-steps', id],
      tables: ['inkseal_audit_trail'],
      enabled: !isSample(id),
      read: async (signal) => {
        const steps = await supabase
          .from('inkseal_audit_trail')
          .select('action, signer_id, metadata, created_at')
          .eq('document_id', id)
          .order('created_at')
          .limit(500)
          .abortSignal(signal)
        // The actor is the signer with that id, else a name from the metadata, `actor` before
        // `by`, and at last "System". An action such as `link_opened` has its underscores turned
        // into spaces.
        return (dataOf(steps) ?? []).map(({ action, signer_id, metadata, created_at }) => {
          // The metadata can be any JSON; a list, a text or null shouldn't break the reading, so
          // anything `isObject` refuses counts as no facts.
          const facts = isObject(metadata) ? readObject(metadata) : {}
          return {
            action: capitalize(action.replaceAll('_', ' ')),
            actor:
              signers.find((signer) => signer.id === signer_id)?.name ??
              readFilled(facts.actor) ??
              readFilled(facts.by) ??
              'System',
            timestamp: created_at,
          }
        })
      },
    }),
  )
  if (!isSample(id)) return query
  // Undefined if no sample has this id.
  const data = sampleEnvelopes().find((envelope) => envelope.id === id)?.audit
  return { data, error: null, refetch: () => undefined }
}
