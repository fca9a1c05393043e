import { Buffer } from 'node:buffer'
import type { FetchMessageObject, FetchQueryObject, ListResponse, StatusObject } from 'imapflow'
import type { Database, Json } from '#lib/database.generated.ts'
import { dataOf } from '../../dataOf.ts'
import { reasonOf } from '../../steps/runSteps.ts'
import { readOlderNames } from './mailParts.ts'
import type { Box } from './openBox.ts'
import { headQuery, isOwnLetter, readHead, readText, textQuery } from './readHead.ts'

type Folder = Database['public']['Tables']['postara_folders']['Row']

/** So many mails of a new folder are there at once, with their texts. */
const atOnce = 60
const batch = 200
const textBatch = 40
/** Marks are compared for so many of the newest mails, where a server doesn't count their changes. */
const marksLookedAt = 300

const roles: Partial<Record<string, string>> = {
  '\\Inbox': 'inbox',
  '\\Sent': 'sent',
  '\\Trash': 'trash',
  '\\Junk': 'junk',
  '\\Archive': 'archive',
}
/** What is written here is kept here, and these only show again what lies elsewhere. */
const skipped = ['\\Drafts', '\\Flagged', '\\Important']

export interface Reading {
  /** When to stop; the next call goes on. */
  end: number
  /** So many mails at the most, where a call may take little time of the processor. */
  most: number
}

/**
 * Brings what is kept of a mailbox in step with it: new mail first, then marks and what was moved or deleted, then
 * older mail, the newest first, and last the words of the newest mails. Gives whether there is more.
 */
export async function readBox(box: Box, reading: Reading): Promise<boolean> {
  const began = new Date().toISOString()
  const { client, db, account } = box
  const listed = await client.list({
    statusQuery: { messages: true, uidNext: true, uidValidity: true, highestModseq: true },
  })
  const read = listed.filter((each) => isRead(each, account.provider))
  const folders = dataOf(
    await db.rpc('postara_keep_folders', {
      p_account_id: account.id,
      p_folders: read.map((each) => ({
        path: each.path,
        name: [...each.parent.filter((part) => !/^(inbox|\[.*\])$/i.test(part)), each.name].join(
          '/',
        ),
        role: roleOf(each) ?? null,
        validity: String(each.status?.uidValidity ?? ''),
        next: each.status?.uidNext ?? 1,
      })),
    }),
  )
  const places = folders.flatMap((folder) => {
    const status = read.find(({ path }) => path === folder.path)?.status
    // Of one that its server says nothing about now, what is here stays as it is.
    return status?.uidValidity === undefined ? [] : [{ folder, status }]
  })
  const all = { ...reading, left: reading.most }
  const open: typeof places = []
  for (const place of places) if (await readNews(box, place, all)) open.push(place)
  const there = open.reduce((sum, { status }) => sum + (status.messages ?? 0), 0)
  // A mail that lies nowhere may have been moved to where nobody has looked yet.
  const isHidden = folders.some(
    (folder) => folder.validity && !places.some((place) => place.folder === folder),
  )
  const p_began = isHidden || isOver(all) ? {} : { p_began: began }
  const note = async () =>
    dataOf(
      await db.rpc('postara_end_round', { p_account_id: account.id, p_there: there, ...p_began }),
    )
  await note()
  for (const { folder } of open) await readOlder(box, folder, all)
  if (!isOver(all)) await readTexts(box, folders, all)
  await note()
  return isOver(all)
}

interface Place {
  folder: Folder
  status: StatusObject
}

interface Progress extends Reading {
  left: number
}

const isOver = ({ end, left }: Progress) => left <= 0 || Date.now() > end

const roleOf = ({ specialUse = '', path }: ListResponse): string | undefined =>
  path.toUpperCase() === 'INBOX' ? 'inbox' : specialUse === '\\All' ? 'archive' : roles[specialUse]

function isRead({ flags, specialUse = '' }: ListResponse, provider: string): boolean {
  if (flags.has('\\Noselect') || flags.has('\\NonExistent')) return false
  // Gmail keeps there what is in no other folder. Elsewhere it only shows the others again.
  return !skipped.includes(specialUse) && (specialUse !== '\\All' || provider === 'google')
}

/** What came, and what was done elsewhere, since the last look. Gives whether the folder can be read. */
async function readNews(box: Box, { folder, status }: Place, progress: Progress): Promise<boolean> {
  const { client, db } = box
  const validity = String(status.uidValidity ?? '')
  const last = (status.uidNext ?? 1) - 1
  if (folder.validity !== validity) {
    await begin(db, folder, validity)
  }
  const { high_uid: high, id } = folder
  const markPlace = status.highestModseq === undefined ? undefined : String(status.highestModseq)
  const hasNews = high === null || last > high
  const hasMarks = high !== null && (markPlace === undefined || markPlace !== folder.mark_place)
  const known = high === null ? 0 : await countPlaces(box, id)
  const hasLost = high !== null && folder.low_uid === 1 && known !== (status.messages ?? 0)
  if (!hasNews && !hasMarks && !hasLost) return true
  if (!(await isOpen(box, folder))) return false
  const exists = client.mailbox ? client.mailbox.exists : 0

  if (high === null) {
    const most = atATime(box, atOnce)
    const newest =
      exists === 0
        ? []
        : await client.search({ seq: `${Math.max(1, exists - most + 1)}:*` }, { uid: true })
    const first = await fetchHeads(box, folder, newest || [], true)
    const low = exists <= most ? 1 : Math.min(...first.map(({ uid }) => uid))
    await store(box, folder, first, { low, high: last }, false)
    Object.assign(folder, { low_uid: low, high_uid: last })
    progress.left -= first.length
    if (markPlace) await keepMarks(box, id, [], markPlace)
    return true
  }
  if (hasNews) {
    // "From the next one on" always finds the last mail, however old it is.
    const fresh = ((await client.search({ uid: `${high + 1}:*` }, { uid: true })) || [])
      .filter((uid) => uid > high)
      .sort((a, b) => a - b)
    const step = atATime(box, textBatch)
    for (let at = 0; at < fresh.length && !isOver(progress); at += step) {
      const some = fresh.slice(at, at + step)
      const heads = await fetchHeads(box, folder, some, true)
      await store(box, folder, heads, { high: some.at(-1)! }, true)
      folder.high_uid = some.at(-1)!
      progress.left -= heads.length
    }
    if (fresh.length === 0) await store(box, folder, [], { high: last }, false)
  }
  if (hasMarks && exists > 0) {
    const marked = markPlace
      ? folder.mark_place
        ? await client.fetchAll(
            '1:*',
            { uid: true, flags: true },
            { changedSince: BigInt(folder.mark_place) },
          )
        : []
      : await client.fetchAll(`${Math.max(1, exists - marksLookedAt)}:*`, {
          uid: true,
          flags: true,
        })
    await keepMarks(box, id, marked, markPlace)
  }
  if (hasLost) {
    const present = (await client.search({ all: true }, { uid: true })) || []
    dataOf(
      await db.rpc('postara_keep_present', {
        p_folder_id: id,
        p_uids: present,
        p_until: folder.high_uid ?? 0,
      }),
    )
  }
  return true
}

/** Opens a folder. One that its server keeps closed, as some shared ones are, holds up none of the others. */
async function isOpen({ client }: Box, { path, role }: Folder): Promise<boolean> {
  try {
    await client.mailboxOpen(path, { readOnly: true })
    return true
  } catch (error) {
    if (role === 'inbox' || !client.usable) throw error
    console.error('A folder of a mailbox can’t be read:', reasonOf(error))
    return false
  }
}

/**
 * Some servers hang up over a single mail that is damaged there, whenever it is asked for. So after a failure each is read
 * by itself, and one that has ended the connection twice is passed over.
 */
const atATime = ({ account }: Box, usual: number) => (account.error === null ? usual : 1)

async function fetchMails(
  { client, db, account }: Box,
  folder: Folder,
  uids: readonly number[],
  query: FetchQueryObject,
): Promise<FetchMessageObject[] | undefined> {
  const [uid] = uids
  if (uid === undefined) return []
  if (account.error !== null) {
    const tries = folder.stuck_uid === uid ? folder.stuck_tries : 0
    if (tries > 1) return undefined
    const stuck = { stuck_uid: uid, stuck_tries: tries + 1 }
    Object.assign(folder, stuck)
    const { error } = await db.from('postara_folders').update(stuck).eq('id', folder.id)
    if (error) throw error
  }
  return client.fetchAll(uids.join(), query, { uid: true })
}

async function begin(db: Box['db'], folder: Folder, validity: string) {
  dataOf(await db.rpc('postara_begin_folder', { p_folder_id: folder.id, p_validity: validity }))
  Object.assign(folder, { validity, low_uid: null, high_uid: null, mark_place: null })
}

const countPlaces = async ({ db }: Box, folderId: string): Promise<number> => {
  const { count, error } = await db
    .from('postara_places')
    .select('uid', { count: 'exact', head: true })
    .eq('folder_id', folderId)
  if (error) throw error
  return count ?? 0
}

const keepMarks = async (
  { db }: Box,
  folderId: string,
  marked: readonly FetchMessageObject[],
  markPlace: string | undefined,
) =>
  dataOf(
    await db.rpc('postara_keep_marks', {
      p_folder_id: folderId,
      p_marks: Object.fromEntries(
        marked.map(({ uid, flags }) => [
          uid,
          [flags?.has('\\Seen') ?? false, flags?.has('\\Flagged') ?? false],
        ]),
      ),
      ...(markPlace && { p_mark_place: markPlace }),
    }),
  )

type Head = Awaited<ReturnType<typeof readHead>>

async function fetchHeads(
  box: Box,
  folder: Folder,
  uids: readonly number[],
  hasText: boolean,
): Promise<Head[]> {
  const query = hasText ? { ...headQuery, ...textQuery } : headQuery
  const found = await fetchMails(box, folder, uids, query)
  for (const { uid, bodyStructure } of found ?? [])
    if (bodyStructure) await readOlderNames(box.client, uid, bodyStructure)
  return Promise.all((found ?? [damaged(folder, uids[0]!)]).map((mail) => readHead(box, mail)))
}

/** Stands for a mail that can't be had, so that somebody hears of it. */
const damaged = ({ id }: Folder, uid: number) =>
  ({
    uid,
    envelope: { messageId: `<${uid}@${id}>`, subject: 'A mail that can’t be read' },
    source: Buffer.from(
      '\r\nYour mail provider has a mail here that it hands over to no program. It may be damaged there.',
    ),
  }) as FetchMessageObject

const store = async (
  { db }: Box,
  { id }: Folder,
  heads: readonly Head[],
  place: { low?: number; high?: number },
  isNew: boolean,
) =>
  dataOf(
    await db.rpc('postara_store', {
      p_folder_id: id,
      p_mails: heads as unknown as Json,
      p_place: place,
      p_is_new: isNew,
    }),
  )

/** Goes on downwards from the oldest mail that is here. */
async function readOlder(box: Box, folder: Folder, progress: Progress): Promise<void> {
  const low = folder.low_uid ?? 1
  if (low <= 1 || isOver(progress)) return
  await box.client.mailboxOpen(folder.path, { readOnly: true })
  const older = ((await box.client.search({ uid: `1:${low - 1}` }, { uid: true })) || []).sort(
    (a, b) => b - a,
  )
  const step = atATime(box, batch)
  for (let at = 0; at < older.length && !isOver(progress); at += step) {
    const some = older.slice(at, at + step)
    const heads = await fetchHeads(box, folder, some, false)
    await store(box, folder, heads, { low: some.at(-1)! }, false)
    progress.left -= some.length
    if (at + step < older.length) continue
    await store(box, folder, [], { low: 1 }, false)
  }
  if (older.length === 0) await store(box, folder, [], { low: 1 }, false)
}

/** The words of the newest mails, for searching. */
async function readTexts(box: Box, folders: readonly Folder[], progress: Progress): Promise<void> {
  const { db, account } = box
  while (!isOver(progress)) {
    const wanted = dataOf(
      await db.rpc('postara_unread_texts', {
        p_account_id: account.id,
        p_most: atATime(box, textBatch),
      }),
    )
    if (wanted.length === 0) return
    const texts: Json[] = []
    for (const path of new Set(wanted.map((each) => each.path))) {
      const here = wanted.filter((each) => each.path === path)
      const folder = folders.find((each) => each.path === path)!
      const uids = here.map(({ uid }) => uid)
      const query = { ...textQuery, envelope: true }
      const found = (await isOpen(box, folder)) && (await fetchMails(box, folder, uids, query))
      for (const { id, uid } of here) {
        const message = (found || []).find((each) => each.uid === uid)
        // One that is gone by now isn't asked for again.
        const { body_text, snippet } = message?.source
          ? await readText(message.source)
          : { body_text: '', snippet: null }
        const is_private = isOwnLetter(box, message?.envelope ?? {}, body_text)
        texts.push({ id, text: body_text, snippet, is_private })
      }
    }
    dataOf(await db.rpc('postara_keep_texts', { p_texts: texts }))
    progress.left -= wanted.length
  }
}
