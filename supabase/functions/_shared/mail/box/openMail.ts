import { Buffer } from 'node:buffer'
import { setTimeout as pause } from 'node:timers/promises'
import type { ImapFlow, MessageStructureObject } from 'imapflow'
import { picturesIn } from '#lib/mail/withPictures.ts'
import { readObject } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import { Refusal } from '../../reply.ts'
import type { Caller } from '../../rights/caller.ts'
import { readCharset } from '../readCharset.ts'
import { storable } from '../storable.ts'
import { writtenText } from '../writtenText.ts'
import { isPage, nameOf, partsOf, pictureType, readOlderNames, sortParts } from './mailParts.ts'
import { type Box, inBox } from './openBox.ts'
import { readText } from './readHead.ts'

/** Longer pages are cut: none that people write is. Nor has any so many texts. */
const longestPage = 2_000_000
const mostTexts = 20
/** Of the pictures among the words, together. */
const mostPictures = 8_000_000
const largestFile = 40_000_000

/** Opens a mail where it lies, for somebody who may read it. */
export async function inMail<T>(
  { db }: Pick<Caller, 'db'>,
  host: FunctionHost,
  messageId: string,
  work: (box: Box, uid: string, structure: MessageStructureObject) => Promise<T>,
): Promise<T> {
  const mail = dataOf(
    await db.from('postara_messages').select('account_id').eq('id', messageId).maybeSingle(),
  )
  if (!mail) throw new Refusal(404, 'not_found', 'This mail isn’t open to you, or it is gone.')
  return inBox(host, mail.account_id, async (box) => {
    for (const time of [...pauses, undefined]) {
      try {
        return await whereItLies(box, messageId, work)
      } catch (error) {
        if (!isMoved(error) || !box.client.usable) throw error
      }
      if (time) await pause(time)
    }
    throw moved()
  })
}

/** A mail is moved first, and its new place known a moment later: a filter may pass it on and archive it at once. */
const pauses = [100, 200, 400, 800, 1000]

/** Servers also answer "no" to whoever asks for a mail that left the folder meanwhile. */
const isMoved = (error: unknown) =>
  error instanceof Refusal
    ? error.code === 'moved'
    : readObject(error).code === 'DownloadIncomplete' || readObject(error).responseStatus === 'NO'

async function whereItLies<T>(
  box: Box,
  messageId: string,
  work: (box: Box, uid: string, structure: MessageStructureObject) => Promise<T>,
): Promise<T> {
  const [place] = dataOf(await box.db.rpc('postara_place_of', { p_message_id: messageId }))
  if (!place) throw moved()
  const { uidValidity } = await box.client.mailboxOpen(place.path, { readOnly: true })
  const uid = String(place.uid)
  // Where its numbers have begun anew, this one is another mail's, which may be for its owner alone.
  const found =
    String(uidValidity) === place.validity &&
    (await box.client.fetchOne(uid, { uid: true, bodyStructure: true }, { uid: true }))
  const structure = found ? found.bodyStructure : undefined
  if (!structure) throw moved()
  await readOlderNames(box.client, place.uid, structure)
  return work(box, uid, structure)
}

const moved = () =>
  new Refusal(
    409,
    'moved',
    'This mail was moved or deleted at your provider just now. It will be found again in a moment.',
  )

/** What a mail shows: its page, or its text where it has none, and the pictures that stand within. */
export async function readPage({ client }: Box, uid: string, structure: MessageStructureObject) {
  const sorted = sortParts(structure)
  const read = async (parts: MessageStructureObject[]) => {
    const texts: { text: string; isPage: boolean }[] = []
    for (const part of parts.slice(0, mostTexts)) {
      const bytes = await download(client, uid, part, longestPage)
      texts.push({ text: storable(readCharset(bytes)), isPage: isPage(part) })
    }
    return texts
  }
  const plain = (texts: { text: string }[]) => texts.map(({ text }) => text).join('\n')
  const shown = await read(sorted.texts)
  if (/^multipart\//i.test(structure.type) && !plain(shown).trim() && sorted.files.length === 0) {
    // Servers know no part of a mail in which nothing parts them.
    const query = { uid: true, source: { maxLength: longestPage } }
    const mail = (await client.fetchOne(uid, query, { uid: true })) || undefined
    const { body_text } = await readText(mail?.source ?? new Uint8Array())
    if (body_text) return { html: '', text: body_text, pictures: {} }
  }
  if (!shown.some((each) => each.isPage)) return { html: '', text: plain(shown), pictures: {} }
  let html = shown
    .map(({ text, isPage: isMarked }) =>
      isMarked || !text.trim()
        ? text
        : `<div style="white-space:pre-wrap">${escapeHtml(text.trim())}</div>`,
    )
    .join('\n')
  if (!/<img\b/i.test(html) && !writtenText({ html }).trim() && sorted.others.length > 0) {
    return { html: '', text: plain(await read(sorted.others)), pictures: {} }
  }
  const named = picturesIn(html)
  const pictures: Record<string, string> = {}
  let room = mostPictures
  for (const part of partsOf(structure)) {
    const id = part.id?.replace(/^<|>$/g, '')
    const type = pictureType(part)
    const isAside = sorted.pictures.includes(part) && !named.has(id ?? '')
    if (!id || !type || !(named.has(id) || isAside) || (part.size ?? 0) > room) continue
    const bytes = await download(client, uid, part, room)
    room -= bytes.length
    pictures[id] = `data:${type};base64,${bytes.toString('base64')}`
    // It came as one of the page's, which shows it nowhere.
    if (isAside) html += `<p><img src="cid:${encodeURIComponent(id)}"></p>`
  }
  return { html, text: '', pictures }
}

/** A file that came with a mail. */
export async function readFile(
  { client }: Box,
  uid: string,
  structure: MessageStructureObject,
  partId: string,
) {
  const part = partsOf(structure).find((each) => (each.part ?? '1') === partId)
  if (!part) throw new Refusal(404, 'not_found', 'This file is gone.')
  if ((part.size ?? 0) > largestFile * 1.4) {
    throw new Refusal(413, 'too_large', 'This file is too large to be opened here.')
  }
  const bytes = await download(client, uid, part, largestFile, false)
  return { name: nameOf(part), type: part.type.toLowerCase(), bytes }
}

async function download(
  client: ImapFlow,
  uid: string,
  { part = '1' }: MessageStructureObject,
  maxBytes: number,
  decodeText = true,
): Promise<Buffer> {
  // Each piece is asked for by itself, and a server far away takes its time for each.
  const asked = { uid: true, maxBytes, decodeText, chunkSize: 1_000_000 }
  const { content } = await client.download(uid, part, asked)
  // Somebody moved the mail between two of its parts. Without this, it would be passed on empty.
  if (!content) throw moved()
  const pieces: Uint8Array[] = []
  for await (const piece of content) pieces.push(piece)
  return Buffer.concat(pieces)
}
