/*
 * Reads and changes everything that the data room keeps for a round: documents, links, visits and
 * requests. useRoom joins the four lists into the shapes that the views use, or returns made-up
 * ones for a sample round. Changes go through the functions below it, which write to the tables
 * and, for documents, to the file store as well. Where both are involved, the order of steps
 * matters: a row should not point to a file that is not there.
 */
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { toast } from '#core/ui/toast.tsx'
import { addDays, dayOf, localToday } from '#lib/day.ts'
import type { DataRoomDocument } from '#lib/fundraising/records.ts'
import type { DocumentAccess } from '#lib/fundraising/room.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { sampleDocuments } from '../records/sampleRound.ts'

/**
 * The scope is the round, so useList takes a round id and holds the documents of that round alone.
 */
export const documentRecords = defineRecords({
  table: 'capitra_documents',
  key: 'capitra-documents',
  scope: 'round_id',
  order: [['name', 'asc']],
  messages: { refused: 'The document could not be changed' },
})
/**
 * The columns are spelled out here, unlike in the other three lists, and a token is not among
 * them. The address that contains it is fetched for one link at a time through roomAddress.
 */
const linkRecords = defineRecords({
  table: 'capitra_room_links',
  key: 'capitra-room-links',
  scope: 'round_id',
  order: [['created_at', 'desc']],
  columns: ['id', 'round_id', 'investor_id', 'is_active', 'expires_at', 'opened_at', 'created_at'],
})
const visitRecords = defineRecords({
  table: 'capitra_room_visits',
  key: 'capitra-room-visits',
  scope: 'round_id',
  order: [['created_at', 'desc']],
})
const requestRecords = defineRecords({
  table: 'capitra_room_requests',
  key: 'capitra-room-requests',
  scope: 'round_id',
  order: [['created_at', 'desc']],
})

export type RoomLink = Row<'capitra_room_links'>

/** Whoever has the address reads and asks in the investor's name, so only those who write to them get it. */
export const roomAddress = (linkId = '') => ({
  ...tableQuery({
    key: ['capitra-room-address', linkId],
    tables: [],
    // The database function turns the link's id into its token, and the path matches what the
    // reader's page expects. Without an id the query is disabled, so this does not run with an
    // empty one.
    read: async () =>
      publicLink(`/room/${await callDatabase('capitra_room_token', { p_link_id: linkId })}`),
  }),
  enabled: Boolean(linkId),
})
export type RoomRequest = Row<'capitra_room_requests'>

/**
 * Adds to the shared document what only this room needs: how it may be opened, and where its file
 * lies. `fileKey` is the path in the store, `fileName` the name that the uploaded file had.
 */
export interface RoomDocumentRow extends DataRoomDocument {
  access: DocumentAccess
  fileName: string
  fileSize: number
  fileKey: string
}

/** Somebody opened or saved a document. */
export interface RoomVisit {
  id: string
  docId: string
  investorId: string
  action: string
  timestamp: string
  /** The version that they read; unknown of earlier ones. */
  version?: number | null
}

/**
 * Counts from today, so the samples look recent whenever they are seen. Minus 1 gives yesterday at
 * ten o'clock UTC.
 */
const at = (days: number) => `${addDays(localToday(), days)}T10:00:00+00:00`
/**
 * Each row reads document, investor, action, days from today. The first becomes "visit-0":
 * investor "inv-4" viewed "doc-2" yesterday. The numbers must match ids of the sample documents
 * and investors.
 */
const sampleVisits: RoomVisit[] = (
  [
    [2, 4, 'viewed', -1],
    [1, 1, 'viewed', -2],
    [2, 2, 'downloaded', -3],
    [4, 2, 'viewed', -3],
    [1, 3, 'viewed', -4],
    [3, 1, 'viewed', -6],
    [6, 4, 'viewed', -7],
    [2, 1, 'downloaded', -8],
  ] as const
).map(([doc, investor, action, days], i) => ({
  id: `visit-${i}`,
  docId: `doc-${doc}`,
  investorId: `inv-${investor}`,
  action,
  timestamp: at(days),
}))
/**
 * The second sample is watermarked, the third is on request and the others are open, so that each
 * kind can be seen. Sizes grow by a fixed step: 1,200,000, then 1,540,000, then 1,880,000 bytes.
 */
const sampleRows: RoomDocumentRow[] = sampleDocuments.map((document, i) => ({
  ...document,
  access: i === 1 ? 'watermarked' : i === 2 ? 'request' : 'full',
  fileName: `${document.name}.pdf`,
  fileSize: 1_200_000 + i * 340_000,
  fileKey: '',
}))
/**
 * One shared array, so that a sample round returns the same object on each render. A fresh one
 * would make every memo that depends on it run again.
 */
const none: never[] = []

/** The data room of the round in front: its files, who may open them, and who did. */
export function useRoom() {
  const { activeRound, isSample } = useFundraiseState()
  // Samples have no rows in the database, so the lists get no round id. The hooks below still have
  // to run, because React needs the same hooks in the same order; that is why the return for
  // samples comes after them.
  const roundId = isSample ? undefined : activeRound.id
  const documents = documentRecords.useList(roundId)
  const links = linkRecords.useList(roundId)
  const visits = visitRecords.useList(roundId)
  const requests = requestRecords.useList(roundId)
  // Views are counted from the visits, whatever the action: two "viewed" and one "downloaded" make
  // a count of 3. A document without visits gets 0. This is also where column names turn into the
  // names that the views use.
  const shown = useMemo((): RoomDocumentRow[] => {
    const views = new Map<string, number>()
    for (const { document_id: id } of visits.rows) views.set(id, (views.get(id) ?? 0) + 1)
    return documents.rows.map((row) => ({
      id: row.id,
      name: row.name,
      category: row.category,
      version: row.version,
      roundId: row.round_id,
      accessLevel: row.access_level as DataRoomDocument['accessLevel'],
      allowedInvestorIds: row.allowed_investor_ids,
      viewCount: views.get(row.id) ?? 0,
      uploadedAt: dayOf(new Date(row.created_at)),
      updatedAt: dayOf(new Date(row.updated_at)),
      access: row.access as DocumentAccess,
      fileName: row.file_name,
      fileSize: row.file_size,
      fileKey: row.file_key,
    }))
  }, [documents.rows, visits.rows])
  const log = useMemo(
    () =>
      visits.rows.map((row) => ({
        id: row.id,
        docId: row.document_id,
        investorId: row.investor_id,
        action: row.action,
        timestamp: row.created_at,
        version: row.version,
      })),
    [visits.rows],
  )
  // Imitates the shape of a finished query, so that views need no separate path for samples.
  if (isSample) {
    const query = { data: sampleRows, error: null, refetch: () => undefined }
    return { documents: sampleRows, visits: sampleVisits, links: none, requests: none, query }
  }
  // State and refetch come from the documents' query alone. Its data stays undefined until the
  // documents have loaded, which lets a view tell "still loading" from "loaded and empty"; the
  // `documents` list itself is an empty or filled array.
  const { error, refetch } = documents.query
  return {
    documents: shown,
    visits: log,
    links: links.rows,
    requests: requests.rows,
    query: { data: documents.query.data && shown, error, refetch },
  }
}

interface Uploaded {
  workspaceId: string
  roundId: string
  file: File
}

/**
 * Uploads the file and returns the columns that describe it, ready to be spread into a row. It
 * writes no row itself, so its callers must do that next.
 */
async function store({ workspaceId, roundId, file }: Uploaded) {
  // "Deck.PDF" ends up with ".pdf" and "notes" with no ending. Only one to eight letters or digits
  // after the last dot count, so other characters of a file's name stay out of the key.
  const ending = /\.[a-z0-9]{1,8}$/i.exec(file.name)?.[0] ?? ''
  // The random part gives each upload a key of its own. Two files with the same name don't
  // collide, and a new version does not overwrite the old one.
  const key = `${roundId}/${crypto.randomUUID()}${ending.toLowerCase()}`
  // The store reports a failure as a value. Throwing it here stops the caller before it writes a
  // row for a file that did not arrive.
  const { error } = await s3Bucket('capitra', workspaceId).upload(key, file, {})
  if (error) throw error
  return {
    file_key: key,
    file_name: file.name,
    file_type: file.type || null,
    file_size: file.size,
  }
}

export interface DocumentValues {
  name: string
  category: string
  access: DocumentAccess
  access_level: 'all' | 'specific'
  allowed_investor_ids: string[]
}

export const addDocument = (place: Uploaded, values: DocumentValues) =>
  write({
    // The file is stored first, and the row is added only if that worked. Workspace and round come
    // last in the object, so nothing spread before them can replace them.
    run: async () =>
      documentRecords.add({
        ...(await store(place)),
        ...values,
        workspace_id: place.workspaceId,
        round_id: place.roundId,
      }),
    changes: ['capitra_documents'],
  })

/** A newer file in the place of one: whoever may open the document opens this from now on. */
export const replaceFile = (place: Uploaded, { id, fileKey }: RoomDocumentRow) =>
  write({
    // `fileKey` is still the old file's key, taken from the row as it was passed in. The old file
    // goes last: if the upload or the update fails, the row keeps pointing to a file that exists.
    run: async () => {
      await documentRecords.update({ id, ...(await store(place)) })
      await s3Bucket('capitra', place.workspaceId).remove([fileKey])
    },
    changes: ['capitra_documents'],
    success: 'The new version is in place',
  })

export const removeDocument = (workspaceId: string, { id, fileKey }: RoomDocumentRow) =>
  write({
    // The row goes before its file. If deleting the row fails, the file is untouched and the
    // document can still be opened.
    run: async () => {
      await documentRecords.remove(id)
      await s3Bucket('capitra', workspaceId).remove([fileKey])
    },
    changes: ['capitra_documents', 'capitra_room_visits'],
  })

/**
 * Files are opened through a signed address made at the moment of the click, not a lasting one.
 * Without an address nothing opens, and the error's message, if there is one, is shown under the
 * general sentence.
 */
export async function openDocument(workspaceId: string, { fileKey, fileName }: RoomDocumentRow) {
  const { data, error } = await s3Bucket('capitra', workspaceId).createSignedUrl(
    fileKey,
    3600,
    fileName,
  )
  if (data) window.open(data.signedUrl, '_blank', 'noopener')
  else toast.error('The file could not be opened.', { description: error?.message })
}

/**
 * "granted" is the word that the portal's preview looks for when it raises a document to full
 * access for that investor.
 */
export const decideRequest = (id: string, status: 'granted' | 'refused') =>
  requestRecords.update({ id, status })

/**
 * A null `expires_at` makes a link without an end date, which stays open until it is switched off.
 */
export const makeLink = (values: {
  workspace_id: string
  round_id: string
  investor_id: string
  expires_at: string | null
}) => linkRecords.add(values)
/**
 * Changes only the fields that are passed. Ending a link sets `is_active` to false and keeps the
 * row, while passing null for `expires_at` removes the end date.
 */
export const changeLink = (
  id: string,
  values: { is_active?: boolean; expires_at?: string | null },
) => linkRecords.update({ id, ...values })
