/*
 * Gathers what the database holds about one agreement into a plain Certificate and sets that out
 * as PDF pages. readCertificate does the reading: it fetches the agreement with its signers,
 * events, digests and signature pictures, then the branding and the names of members, which depend
 * on that first round. writeCertificate queries nothing and works from the Certificate alone, so
 * whatever the pages show has to be put there first. The sender's display choices travel along in
 * `look`, and only writeCertificate acts on them. paperFor picks a size from a page width, where
 * anything less than 3 points from 612 counts as letter.
 */
import { Buffer } from 'node:buffer'
import { generate } from 'lean-qr'
import { type Block, type Paper, pageCount, pageNumber, type Words } from '#lib/papers/paper.ts'
import { readPicture } from '#lib/papers/picture.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { auditActionLabel } from '#lib/signing/auditActions.ts'
import { identityInWords } from '#lib/signing/identity.ts'
import { isSignerDone, signerRoleLabel } from '#lib/signing/signers.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'
import { readBranding } from './branding.ts'

/** Everything that proves how an agreement was signed. */
export interface Certificate {
  documentId: string
  title: string
  fileName: string | null
  pageCount: number | null
  /**
   * The company from the branding, or the workspace's name where the branding has none.
   */
  sender: string
  sentAt: string | null
  completedAt: string | null
  /** SHA-256 of the file as it was sent, and of every signed file so far, the newest first. */
  originalSha256: string | null
  signedSha256: string[]
  /** Where anyone can check a copy. */
  verifyUrl: string
  /**
   * Holds signers in every state; writeCertificate leaves out those for whom isSignerDone is
   * false.
   */
  signers: {
    name: string
    email: string
    role: string
    status: string
    consentedAt: string | null
    signedAt: string | null
    /**
     * Empty as long as no signing event of this signer was found.
     */
    identity: string
    ipAddress: string | null
    /**
     * A picture in the form that readPicture takes, or null, in which case the pages have no
     * picture for this signer.
     */
    signature: string | null
  }[]
  /**
   * Oldest first. `action` is the stored value and `label` the same in words; `who` is empty when
   * the event names neither a member nor a signer.
   */
  events: { at: string; action: string; label: string; who: string; ipAddress: string | null }[]
  /** What the sender wants on it. */
  look: { title: string; times: boolean; addresses: boolean; history: boolean; code: boolean }
}

export async function readCertificate(host: FunctionHost, documentId: string) {
  const db = asService(host)
  const own = { document_id: documentId }
  // These five need nothing but the document's id, so they run side by side. The orders matter
  // further on: events come oldest first, with the id settling equal times, and digests newest
  // first. At most the 1000 oldest events are read.
  const [document, signers, events, digests, signatures] = await Promise.all([
    db.from('inkseal_documents').select('*, workspaces (name)').eq('id', documentId).single(),
    db.from('inkseal_signers').select().match(own).order('order_position').order('created_at'),
    db.from('inkseal_audit_trail').select().match(own).order('created_at').order('id').limit(1000),
    db.from('inkseal_file_digests').select().match(own).order('created_at', { ascending: false }),
    db.from('inkseal_signatures').select('signer_id, picture').match(own),
  ])
  // The client hands back an error in its result instead of throwing it. Without this loop a
  // failed query would pass for an empty list, because of the `?? []` fallbacks below, and the
  // certificate would silently lack signers or history.
  for (const { error } of [document, signers, events, digests, signatures]) if (error) throw error
  if (!document.data) throw new Refusal(404, 'not_found', 'This agreement no longer exists.')
  const { title, file_name, page_count, sent_at, completed_at, workspaces } = document.data
  // Has to wait for the document's row, which says whose branding applies.
  const branding = await readBranding(host, document.data.workspace_id)
  const people = new Map(signers.data?.map((signer) => [signer.id, signer]))
  // What members did, such as handing over a link, has their name.
  const userIds = events.data?.flatMap(
    ({ metadata }) => readFilled(readObject(metadata).user_id) ?? [],
  )
  // One query for all members who occur in the events; the Set drops repeated ids, since one
  // member often stands behind many events.
  const members = dataOf(
    await db
      .from('profiles')
      .select('user_id, display_name, email')
      .in('user_id', [...new Set(userIds)]),
  )
  // Gives an empty string when an event has no user_id or no profile matches it, and whoDid then
  // names the signer alone. `||` rather than `??` lets an empty display name give way to the
  // e-mail address.
  const memberOf = (metadata: unknown) => {
    const member = members.find(({ user_id }) => user_id === readObject(metadata).user_id)
    return member?.display_name || member?.email || ''
  }
  // Keeps the newest-first order of the query. With rows signed C, signed B, original A, the
  // signed list becomes [C, B], and `at(-1)` on the originals gives A, the earliest one recorded.
  const digestsOf = (wanted: string) =>
    digests.data?.flatMap(({ kind, sha256 }) => (kind === wanted ? [sha256] : [])) ?? []

  // In each event's `who`, a handover goes first, as it already names both people. Otherwise the
  // signer's name that was stored with the event wins over the present one, so that old events
  // keep the name of whoever held the place then.
  const certificate: Certificate = {
    documentId,
    title,
    fileName: file_name,
    pageCount: page_count,
    sender: branding?.company ?? workspaces.name,
    sentAt: sent_at,
    completedAt: completed_at,
    originalSha256: digestsOf('original').at(-1) ?? null,
    signedSha256: digestsOf('signed'),
    verifyUrl: `${requiredEnv(host, 'PAGE_URL')}/verify/${documentId}`,
    signers: (signers.data ?? []).map((signer) => {
      // Events run from old to new, so this is the signer's first signing event. Identity and
      // network address come from it, whereas the status and the times come from the signer's own
      // row.
      const signing = events.data?.find(
        ({ signer_id, action }) =>
          signer_id === signer.id && ['signed', 'signed_in_person'].includes(action),
      )
      return {
        name: signer.name,
        email: signer.email,
        role: signer.role,
        status: signer.status,
        consentedAt: signer.consented_at,
        signedAt: signer.signed_at,
        identity: signing
          ? identityInWords(readObject(signing.metadata).identity, signer.email)
          : '',
        ipAddress: signing?.ip_address ?? null,
        signature: signatures.data?.find((one) => one.signer_id === signer.id)?.picture ?? null,
      }
    }),
    events: (events.data ?? []).map((event) => ({
      at: event.created_at,
      action: event.action,
      label: eventInWords(event.action, readObject(event.metadata).before),
      who:
        handedOver(event.metadata) ??
        whoDid(
          memberOf(event.metadata),
          // Another one may have taken their place since.
          readFilled(readObject(event.metadata).signer_name) ??
            people.get(event.signer_id ?? '')?.name,
        ),
      ipAddress: event.ip_address,
    })),
    look: {
      title: readFilled(branding?.cert_header_text) ?? 'Certificate of completion',
      times: branding?.cert_show_timestamp ?? true,
      addresses: branding?.cert_show_ip ?? true,
      history: branding?.cert_show_audit_trail ?? true,
      code: branding?.cert_show_qr ?? true,
    },
  }
  // The whole row goes along, so that a caller can use columns that the certificate doesn't carry
  // without asking for them again.
  return { certificate, document: document.data }
}

/** "Signer changed, before: Piet <piet@example.com>" */
const eventInWords = (action: string, before: unknown) =>
  [auditActionLabel(action), readFilled(before)].filter(Boolean).join(', before: ')

/** "Ann Lee to Piet" where someone signs in place of another. */
function handedOver(metadata: unknown): string | undefined {
  // Both names are needed. With either one missing or empty the result is undefined, not an empty
  // string, because the caller moves on to whoDid with `??`.
  const { from, to } = readObject(metadata)
  return from && to ? `${from} to ${to}` : undefined
}

/** "Ann Lee, for Piet" when a member did something that concerns a signer. */
const whoDid = (member: string, signer = '') =>
  member && signer ? `${member}, for ${signer}` : member || signer

/** Wide signatures and tall ones take about the same room. */
const widthOf = (picture: string) => {
  const { width, height } = readPicture(picture)
  // Aims at a height of 16 and caps the width at 50. A picture of 300 by 100 gets a width of 48;
  // one of 400 by 100 would get 64, so it is held to 50 and comes out 12.5 high.
  return Math.min(50, (16 * width) / height)
}

/** A moment that reads the same everywhere. */
const moment = (time: string | null) =>
  time ? `${new Date(time).toISOString().slice(0, 19).replace('T', ' ')} UTC` : '—'

/** The pages that are added to the signed file. */
export async function writeCertificate(certificate: Certificate, size: Paper['size']) {
  const { title, sender, verifyUrl, documentId, signers, events, look } = certificate
  // The hosted runtime has no such global, and the library asks for one as it loads.
  globalThis.Buffer ??= Buffer
  // Must stay a dynamic import below the assignment: a static one would be evaluated before any
  // statement of this module, and so before the global is there.
  const { toPngBuffer } = await import('lean-qr/extras/node_export')
  // Made whatever `look.code` says; that switch only decides whether the picture is placed on the
  // page.
  const code = toPngBuffer(generate(verifyUrl), { scale: 6 })
  // Pairs of label and value, which become the rows of the first table. Without `look.times` the
  // two rows with moments drop out altogether, while a value that is merely missing shows as a
  // dash.
  const facts: [string, string][] = [
    ['Agreement', title],
    ['Sent by', sender],
    ...(look.times
      ? ([
          ['Sent', moment(certificate.sentAt)],
          ['Completed', moment(certificate.completedAt)],
        ] satisfies [string, string][])
      : []),
    ['Pages', String(certificate.pageCount ?? '—')],
    ['Number', documentId],
    ['SHA-256 of the file as sent', certificate.originalSha256 ?? '—'],
  ]
  // Shared by the facts, the signers and the history. Each row needs as many cells as there are
  // columns, which is why the history tests `look.addresses` twice: once for the cell and once for
  // the column title.
  const table = (rows: Words[][], columns: object[]): Block => ({ kind: 'table', columns, rows })
  // Blocks appear in the order of this list: the facts, a section for each signer who is done, the
  // history, and how to check a copy. Parts that are switched off spread an empty array, so they
  // leave no gap behind.
  return writePdf({
    title: `Certificate of ${title}`,
    size,
    face: 'sans',
    margin: 20,
    footer: { start: title, end: ['Certificate, page ', pageNumber, ' of ', pageCount] },
    blocks: [
      { kind: 'heading', level: 1, text: look.title },
      table(
        facts.map(([label, value]) => [[{ text: label, bold: true }], value]),
        [{ width: 42 }, {}],
      ),
      ...signers.filter(isSignerDone).flatMap((signer): Block[] => [
        { kind: 'heading', level: 2, text: signer.name },
        ...(signer.signature
          ? [
              {
                kind: 'picture',
                source: signer.signature,
                description: `Signature of ${signer.name}`,
                width: widthOf(signer.signature),
              } as const,
            ]
          : []),
        table(
          [
            ['Signed as', signerRoleLabel(signer.role)],
            ['E-mail', signer.email],
            ...(look.times
              ? [
                  ['Signed', moment(signer.signedAt)],
                  ['Agreed to sign electronically', moment(signer.consentedAt)],
                ]
              : []),
            ['Identity', signer.identity],
            ...(look.addresses ? [['Network address', signer.ipAddress || 'Not known']] : []),
          ].map(([label = '', value = '']) => [[{ text: label, bold: true }], value]),
          [{ width: 42 }, {}],
        ),
      ]),
      ...(look.history
        ? ([
            { kind: 'heading', level: 2, text: 'History' },
            table(
              events.map(({ at, label, who, ipAddress }) => [
                moment(at),
                label,
                who,
                ...(look.addresses ? [ipAddress ?? ''] : []),
              ]),
              [
                { title: 'Time' },
                { title: 'Event' },
                { title: 'Who' },
                ...(look.addresses ? [{ title: 'Network address' }] : []),
              ],
            ),
          ] satisfies Block[])
        : []),
      { kind: 'heading', level: 2, text: 'Is your copy the signed one?' },
      // Right below its heading, so that it never stands alone on a page.
      ...(look.code
        ? ([
            {
              kind: 'picture',
              source: code,
              description: `Code that leads to ${verifyUrl}`,
              width: 30,
            },
          ] satisfies Block[])
        : []),
      {
        kind: 'paragraph',
        text: [
          'Open ',
          { text: verifyUrl, link: verifyUrl },
          ' and drop the file there. One changed character is enough for it not to match.',
        ],
      },
    ],
  })
}

/** The kind of paper that fits the agreement's own pages. */
export const paperFor = (widthInPoints: number): 'letter' | 'a4' =>
  Math.abs(widthInPoints - 612) < 3 ? 'letter' : 'a4'
