/*
 * Carries elements between boards and takes in pictures, tables, addresses and text from
 * elsewhere. followClipboard listens for the browser's events and hands them to copySelected and
 * paste; the menu commands come to the same two functions by other ways. Elements from a clipboard
 * or a file pass through putElements, which reads them field by field, gives them new ids and
 * keeps their arrangement. The last copy is also remembered in this module, because a menu can't
 * read the board's own format from the clipboard.
 */
import { toast } from '#core/ui/toast.tsx'
import { readTabs } from '#lib/databases/clipboard.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'
import { type Box, boundsOf, grown, type Point } from '#lib/shapes/box.ts'
import { toEmbedUrl } from '../elements/embed/toEmbedUrl.ts'
import { kinds } from '../elements/kinds.ts'
import { tableFromRows } from '../elements/table/tableContent.ts'
import { type BoardConnector, toConnectorRow, toConnectorView } from '../records/connectors.ts'
import { withOwnPictures } from '../records/pictures.ts'
import { type BoardControl, type NewElement, newOfKind } from './boardControl.ts'
import { holdingCopies } from './heldEnds.ts'
import { addPictures } from './pictures.ts'
import { createStickies, ideasIn } from './rapidNotes.ts'
import { inDrawingOrder } from './selectionCommands.ts'

const format = 'application/slatewell-elements'

/** Puts the selection on the clipboard: whole for boards, as text for everything else. */
export function copySelected(board: BoardControl, data: DataTransfer): boolean {
  const elements = inDrawingOrder(board)
  if (!elements.length) return false
  const ids = new Set(elements.map(({ id }) => id))
  // A connector is copied only if both its ends are, as a copy of it would otherwise lead nowhere.
  const connectors = board
    .lists()
    .connectors.filter(
      ({ fromElementId, toElementId }) => ids.has(fromElementId) && ids.has(toElementId),
    )
  copied = { text: '', elements: JSON.stringify({ elements, connectors }) }
  data.setData(format, copied.elements)
  // The first of these fields that is neither null nor missing counts, even if it is empty; empty
  // texts are dropped before joining.
  const texts = elements.map(({ content }) =>
    readText(content.text ?? content.title ?? content.markdown ?? content.code, ''),
  )
  copied.text = texts.filter(Boolean).join('\n')
  data.setData('text/plain', copied.text)
  return true
}

/** An element as it came from a clipboard or a file, which somebody else may have written. */
export function readElement(stored: unknown): NewElement | undefined {
  if (!isObject(stored) || typeof stored.type !== 'string' || !kinds.has(stored.type))
    return undefined
  // Sizes are held between 1 and 100,000 and places within 100 million either way, so that a
  // strange file can't put an element out of all reach.
  const size = (value: unknown) => Math.min(1e5, Math.max(1, readNumber(value, 100)))
  const place = (value: unknown) => Math.min(1e8, Math.max(-1e8, readNumber(value, 0)))
  // A turn is brought into 0 to 360: -90 becomes 270, and 450 becomes 90. The z-index is left out,
  // so that new elements are stacked on top.
  return {
    ...(typeof stored.id === 'string' && { id: stored.id }),
    type: stored.type,
    x: place(stored.x),
    y: place(stored.y),
    width: size(stored.width),
    height: size(stored.height),
    rotation: ((readNumber(stored.rotation, 0) % 360) + 360) % 360,
    style: isObject(stored.style) ? stored.style : {},
    content: isObject(stored.content) ? stored.content : {},
    group_id: typeof stored.group_id === 'string' ? stored.group_id : null,
  }
}

/** Where two copies would lie upon each other, nobody sees that there are two. */
export function besideOthers(others: readonly Point[], place: Point): Point {
  // Taken means less than 5 units away on both axes; the same x with another y is free.
  const isTaken = ({ x, y }: Point) =>
    others.some((other) => Math.abs(other.x - x) < 5 && Math.abs(other.y - y) < 5)
  let free = { x: place.x, y: place.y }
  // Goes on diagonally until a place is free, which comes to an end because the others are finite
  // in number.
  while (isTaken(free)) free = { x: free.x + 20, y: free.y + 20 }
  return free
}

/** Where something is seen whole that is put down close to the edge of the view. */
function withinView(board: BoardControl, { x, y, width, height }: Box): Point {
  // Leaves a margin of 24 screen pixels, whatever the zoom: at zoom 2 that is 12 units.
  const seen = grown(board.stage.view.seen(), -24 / board.stage.view.get().zoom)
  // What is larger than the view stays where it was asked for. Otherwise, with from 0 and room
  // 500, 620 becomes 500 and -40 becomes 0.
  const kept = (at: number, from: number, room: number) =>
    room < 0 ? at : Math.min(Math.max(at, from), from + room)
  return {
    x: kept(x, seen.x, seen.width - width),
    y: kept(y, seen.y, seen.height - height),
  }
}

/** Elements and connectors around a point, under new ids, and their pictures in this board's own folder. */
export async function putElements(
  board: BoardControl,
  stored: { elements: unknown; connectors?: unknown },
  at: Point,
): Promise<void> {
  const elements = readList(stored.elements).flatMap((each) => readElement(each) ?? [])
  const bounds = boundsOf(elements)
  // Nothing readable means nothing is put down, and no error is raised.
  if (!bounds) return
  const { board: own } = board.lists()
  const moved = await withOwnPictures(elements, own.id, own.workspace_id)
  const [first] = moved as [NewElement]
  // Where the first element comes to lie if the middle of them all is at the point. With bounds
  // from 100 to 300, the first at 120 and the point at 500, that is 420.
  const wanted = {
    x: first.x + at.x - bounds.x - bounds.width / 2,
    y: first.y + at.y - bounds.y - bounds.height / 2,
  }
  const free = besideOthers(board.lists().elements, wanted)
  // Only the first element looks for a free place; the rest move by the same amount, so they keep
  // their arrangement.
  const by = { x: free.x - first.x, y: free.y - first.y }
  // From old ids to new ones, made before anything is created, because connectors and the holds of
  // arrows have to be turned over to the copies.
  const ids = new Map(moved.map(({ id }) => [id, crypto.randomUUID()]))
  const lines = readList(stored.connectors)
    .filter(isObject)
    .map((line) => toConnectorView(toConnectorRow(line) as BoardConnector))
  // Members of one group get the same new id, and null stays null. The map is complete before it
  // is read, so it doesn't matter that a repeated group overwrites its entry.
  const groups = new Map(moved.map(({ group_id }) => [group_id, group_id && crypto.randomUUID()]))
  const added = board.create(
    moved.map((element) => ({
      ...element,
      id: ids.get(element.id)!,
      content: holdingCopies(element.content ?? {}, ids),
      group_id: groups.get(element.group_id) ?? null,
      x: element.x + by.x,
      y: element.y + by.y,
    })),
    lines.flatMap(({ id: _, fromElementId, toElementId, ...line }) => {
      const [from, to] = [ids.get(fromElementId), ids.get(toElementId)]
      // A connector is left out if either end isn't among the elements that were read. Its old id
      // is dropped, and it gets a new one on creation.
      return from && to ? [{ ...line, fromElementId: from, toElementId: to }] : []
    }),
  )
  board.stage.select(added)
}

/** Puts what is on the clipboard onto the board: elements, pictures, addresses and texts. */
export function paste(board: BoardControl, data: DataTransfer, at: Point): boolean {
  const own = data.getData(format)
  if (own) {
    try {
      // Broken JSON throws at once and ends in the catch below; what fails later, while the
      // elements are put down, is told in a message. True means that the paste was taken on, not
      // that it is finished.
      putElements(board, JSON.parse(own), at).catch((error: Error) =>
        toast.error('This could not be pasted', { description: error.message }),
      )
      return true
    } catch {
      return false
    }
  }
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'))
  const text = data.getData('text/plain').trim()
  // Spreadsheets put a picture of their cells beside them.
  if (pictures.length && !text.includes('\t')) {
    void addPictures(board, pictures, at)
    return true
  }
  if (!text) return false
  if (text.includes('\t')) {
    // Read from the untrimmed text, since trimming would eat tabs at the edges and with them empty
    // cells.
    const cells = readTabs(data.getData('text/plain'))
    const columns = Math.max(...cells.map((row) => row.length))
    // Short rows are filled up with empty cells, so that each has as many as the longest.
    const rows = cells.map((row) => Array.from({ length: columns }, (_, i) => row[i] ?? ''))
    // Four columns and three rows make 560 by 120; the width stops at 1200.
    const size = { width: Math.min(1200, columns * 140), height: rows.length * 40 }
    const table = newOfKind('table', at, { ...size, content: { rows, ...tableFromRows(rows) } })
    board.stage.select(board.create([{ ...table, ...withinView(board, table) }]))
    return true
  }
  const ideas = ideasIn(text)
  if (ideas) {
    createStickies(board, ideas, at)
    return true
  }
  // Only a text that is one address and nothing else is embedded; an address inside a sentence
  // stays text.
  const isAddress = /^https?:\/\/\S+$/.test(text)
  // Up to 60 characters make a sticky note, more a text box whose height is reckoned from 38
  // characters a line: 100 characters take 3 lines, so 30 + 75 = 105.
  const element = isAddress
    ? newOfKind('embed', at, { content: { url: text, embedUrl: toEmbedUrl(text) } })
    : newOfKind(text.length > 60 ? 'text' : 'sticky', at, {
        content: { text: text.slice(0, 20_000) },
        ...(text.length > 60 && {
          width: 360,
          height: Math.min(1200, 30 + Math.ceil(text.length / 38) * 25),
        }),
      })
  // Brought into view first and moved aside afterwards, so that the final place is one that was
  // checked against the others.
  const place = besideOthers(board.lists().elements, withinView(board, element))
  board.stage.select(board.create([{ ...element, ...place }]))
  return true
}

/** What was copied on a board last: a menu may read the clipboard's text, and not what else stands there. */
let copied: { text: string; elements: string } | undefined
/** A menu that is still open is no reason to leave its own command alone. */
let isAsked = false

/** Copies or cuts from a menu, as the keys do. */
export function copyByMenu(kind: 'copy' | 'cut'): void {
  isAsked = true
  // Sets off the copy or cut event while the flag is still up, so the listener below runs before
  // the next line.
  document.execCommand(kind)
  isAsked = false
}

/** Pastes from a menu. */
export async function pasteByMenu(board: BoardControl, at: Point): Promise<void> {
  // Filled to look like the data of a paste event, so that paste serves both ways.
  const data = new DataTransfer()
  try {
    for (const item of await navigator.clipboard.read()) {
      const picture = item.types.find((type) => type.startsWith('image/'))
      if (picture) {
        const file = new File([await item.getType(picture)], 'picture.png', { type: picture })
        data.items.add(file)
      } else if (item.types.includes('text/plain')) {
        data.setData('text/plain', await (await item.getType('text/plain')).text())
      }
    }
  } catch {
    toast.info('Press Ctrl+V to paste', {
      description: 'This browser doesn’t let a menu read the clipboard.',
    })
    return
  }
  // If the text is still that of the last copy and no picture has come, the clipboard is taken to
  // hold that copy, and its elements are added for paste to find.
  const isOurs = copied && !data.files.length && data.getData('text/plain') === copied.text
  if (copied && isOurs) data.setData(format, copied.elements)
  paste(board, data, at)
}

/** The clipboard's own events, so that what was copied elsewhere arrives, too. */
export function followClipboard(
  board: BoardControl,
  isBusy: (event: Event) => boolean,
  at: () => Point,
): () => void {
  const copy = (event: ClipboardEvent) => {
    // Leaves the event to the browser where something else is busy with it or text is selected on
    // the page, unless the menu asked for it.
    if (!isAsked && (isBusy(event) || !getSelection()?.isCollapsed)) return
    if (!event.clipboardData) return
    if (!copySelected(board, event.clipboardData)) return
    // Without this the browser would carry out its own copy instead of keeping the data set here.
    event.preventDefault()
    // What lies in a frame was copied with it.
    if (event.type === 'cut' && board.lists().canEdit) {
      // Locked elements are copied by a cut but stay on the board.
      board.remove(inDrawingOrder(board).flatMap(({ id, is_locked }) => (is_locked ? [] : id)))
    }
  }
  const put = (event: ClipboardEvent) => {
    if (isBusy(event) || !board.lists().canEdit || !event.clipboardData) return
    // The browser's own paste is held back only if something was taken.
    if (paste(board, event.clipboardData, at())) event.preventDefault()
  }
  addEventListener('copy', copy)
  addEventListener('cut', copy)
  addEventListener('paste', put)
  // The caller has to run this when the board closes, or the listeners go on serving it.
  return () => {
    removeEventListener('copy', copy)
    removeEventListener('cut', copy)
    removeEventListener('paste', put)
  }
}
