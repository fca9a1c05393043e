/*
 * Brings the window's copy, cut and paste to an open deck. A copy writes the selected elements as
 * marked JSON into the plain text, by which a paste in this or another deck tells them from
 * ordinary words. A paste goes down a fixed order and stops at what fits first: pictures, marked
 * elements, cells parted by tabs, then words.
 */
import { pageWriters } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { readTabs } from '#lib/databases/clipboard.ts'
import { isObject, readList } from '#lib/read.ts'
import { type ChartData, readChartData } from '../elements/chartData.ts'
import { centred, makeTextElement, tableOf } from '../model/factories.ts'
import { pastedFigures } from '../model/pastedFigures.ts'
import type { SlideElement } from '../model/slide.ts'
import { withOwnPictures } from '../records/pictures.ts'
import type { DeckControl } from './deckControl.ts'
import { addPictures } from './editorPictures.ts'

/** By which a text is known to hold elements. */
const mark = 'deckora/elements'

const written = (elements: readonly SlideElement[]) => JSON.stringify({ kind: mark, elements })

/**
 * The two cheap tests spare other texts the parsing. JSON that merely mentions the mark fails at
 * `kind`, and an element without its type, box, content or style is dropped while the rest are
 * kept.
 */
export function readElements(text: string): SlideElement[] {
  if (!text.startsWith('{') || !text.includes(mark)) return []
  try {
    const stored: unknown = JSON.parse(text)
    const elements = isObject(stored) && stored.kind === mark ? readList(stored.elements) : []
    return elements.filter(
      (element): element is SlideElement =>
        isObject(element) &&
        typeof element.type === 'string' &&
        typeof element.x === 'number' &&
        typeof element.y === 'number' &&
        typeof element.width === 'number' &&
        typeof element.height === 'number' &&
        isObject(element.content) &&
        isObject(element.style),
    )
  } catch {
    // Broken JSON counts as ordinary text: with an empty list, paste goes on to tabs and words.
    return []
  }
}

/** Copied cells become the figures of the chart that is selected. Says whether one is. */
function pasteFigures(deck: DeckControl, cells: readonly string[][]): boolean {
  const [chart, ...others] = deck.stage.selection()
  if (chart?.type !== 'chart' || others.length) return false
  const data = readPasted(cells, readChartData(chart.content.data))
  if (data) deck.update(chart.id, { content: { ...chart.content, data } })
  // True even where the figures were unreadable. The message has said so, and paste must not put a
  // table on the slide as well.
  return true
}

/** Copied cells as the figures of a chart; nothing, and a message, where one of them is no number. */
export function readPasted(cells: readonly string[][], now: ChartData): ChartData | undefined {
  const read = pastedFigures(cells, now, pageWriters().locale)
  if ('data' in read) return read.data
  toast.error('These figures could not be pasted', {
    description: `“${read.unread.slice(0, 60)}” can’t be read as a number.`,
  })
  return undefined
}

async function paste(deck: DeckControl, data: DataTransfer): Promise<void> {
  const files = [...data.files].filter(({ type }) => type.startsWith('image/'))
  // Files and text are taken before the first await, since a browser lets the clipboard be read
  // only while its event is handled.
  const text = data.getData('text/plain')
  // Spreadsheets put a picture of their cells beside them.
  if (files.length && !text.includes('\t')) return addPictures(deck, files)
  const elements = readElements(text)
  const { deck: row, theme } = deck.lists()
  if (elements.length) {
    const { elements: own } = await withOwnPictures({ elements }, row.id, row.workspace_id)
    // Moved a little, so that a copy doesn't cover its original: one from 100, 100 stands at 120,
    // 120.
    deck.add(own.map((element) => ({ ...element, x: element.x + 20, y: element.y + 20 })))
  } else if (text.includes('\t')) {
    const cells = readTabs(text)
    if (!pasteFigures(deck, cells)) deck.add([centred(tableOf(cells, theme), 0)])
  } else if (text.trim()) {
    const made = makeTextElement(360, 400, 1200, 280, text.slice(0, 20_000), 32, {
      color: theme.colors.text,
    })
    deck.add([{ ...made, style: { ...made.style, fontFamily: theme.fonts.body } }])
  }
}

/** Copy, cut and paste as everywhere else, also between decks. Gives the way to end it. */
export function followClipboard(deck: DeckControl, isBusy: (event: Event) => boolean): () => void {
  const copy = (event: ClipboardEvent) => {
    const selection = deck.stage.selection()
    if (isBusy(event) || !selection.length) return
    event.clipboardData?.setData('text/plain', written(selection))
    // Without this the browser would put its own selection in place of what was just set.
    event.preventDefault()
    // Where the deck can't be edited, a cut is only a copy.
    if (event.type === 'cut' && deck.lists().canEdit) deck.removeSelected()
  }
  const take = (event: ClipboardEvent) => {
    if (isBusy(event) || !deck.lists().canEdit || !event.clipboardData) return
    event.preventDefault()
    void paste(deck, event.clipboardData)
  }
  addEventListener('copy', copy)
  addEventListener('cut', copy)
  addEventListener('paste', take)
  // The very same functions must be given again, or the listeners would stay.
  return () => {
    removeEventListener('copy', copy)
    removeEventListener('cut', copy)
    removeEventListener('paste', take)
  }
}
