/*
 * Turns what can be done on a board into commands and into answers to key presses.
 * `useBoardCommands` hands over a fresh command list on each render, but sets up its key listener
 * and the clipboard only once, in an effect that reads the current board, means and announcer from
 * a ref. The listener passes a key press to `act` unless somebody is writing or an overlay is
 * open. `act` says whether it used the key, and only then is the browser's own response prevented.
 */
import {
  ClipboardCopy,
  ClipboardPaste,
  Copy,
  FileDown,
  FileImage,
  FileUp,
  Flashlight,
  Image,
  MessageCircle,
  Play,
  RefreshCcw,
  Scissors,
  Smile,
  Sparkles,
  Star,
  WandSparkles,
} from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useValue } from '#core/stage/value.ts'
import { isOnStage, isWalking, leaveStage, walk } from '#core/stage/walk.ts'
import type { Command } from '#core/ui/commands.ts'
import { useCommands } from '#core/ui/commands.ts'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Point } from '#lib/shapes/box.ts'
import { readingOrder } from '#lib/shapes/readingOrder.ts'
import { kinds } from '../elements/kinds.ts'
import { saveToLibrary } from '../library/libraryStore.ts'
import {
  captureBoardThumbnail,
  copyBoardAsPng,
  copyBoardAsSvg,
  exportBoardImages,
  exportBoardSvg,
} from '../pictures/boardPicture.tsx'
import { keptElements } from '../records/elements.ts'
import type { BoardLight } from './BoardScreen.tsx'
import { type BoardControl, newOfKind } from './boardControl.ts'
import { importInto, saveBoardFile } from './boardFile.ts'
import { besideOthers, copyByMenu, followClipboard, pasteByMenu } from './clipboard.ts'
import {
  bringToFront,
  convertType,
  copyStyle,
  inDrawingOrder,
  isConvertible,
  kindName,
  pasteStyle,
  quickCommands,
  removeSelected,
  sendToBack,
} from './selectionCommands.ts'
import { allTools } from './tools.ts'

export interface ScreenMeans {
  setThinking: (isThinking: boolean) => void
  setPresented: (isPresented: boolean) => void
  /**
   * Takes a function of the present value, so that a command can switch a light on or off without
   * knowing its state.
   */
  setLight: (change: (now: BoardLight) => BoardLight) => void
  setReacting: (change: (now: boolean) => boolean) => void
  setChatAt: () => void
  /** Where things are put: at the pointer, or in the middle of the view. */
  at: () => Point
}

/** A failure that nobody else tells of. */
const telling = (title: string, work: () => Promise<unknown>) => async () => {
  try {
    // The `await` keeps a rejection inside the `try`. If the promise were returned as it is, the
    // `catch` would never see it.
    await work()
  } catch (error) {
    toast.error(title, { description: (error as Error).message })
  }
}

const toggleToolLock = (board: BoardControl) => {
  const isLocked = !board.isToolLocked.get()
  board.isToolLocked.set(isLocked)
  toast.info(isLocked ? 'Tool lock on' : 'Tool lock off', { id: 'tool-lock' })
}

/** What the board's menu offers: files and pictures. */
export function fileCommands(board: BoardControl): Command[] {
  const { canEdit, elements } = board.lists()
  const some = elements.length > 0
  // Called when a command runs, not when the list is built, so the selection of that moment
  // counts. With nothing selected the whole board is taken.
  const chosen = () => {
    const selection = inDrawingOrder(board)
    return selection.length ? selection : elements
  }
  const failure = 'The picture could not be made'
  return [
    {
      id: 'board.png',
      label: 'Export as PNG',
      icon: FileImage,
      available: some,
      run: telling(failure, () => exportBoardImages(board)),
    },
    {
      id: 'board.svg',
      label: 'Export as SVG',
      icon: FileDown,
      available: some,
      run: telling(failure, () => exportBoardSvg(board)),
    },
    {
      id: 'board.copyPng',
      label: 'Copy as image',
      icon: ClipboardCopy,
      shortcut: '⌥⇧C',
      available: some,
      run: telling(failure, () => copyBoardAsPng(board, chosen())),
    },
    {
      id: 'board.copySvg',
      label: 'Copy as SVG',
      icon: ClipboardCopy,
      available: some,
      run: telling(failure, () => copyBoardAsSvg(board, chosen())),
    },
    {
      id: 'board.save',
      label: 'Save as a file',
      icon: FileDown,
      available: some,
      run: () => saveBoardFile(board),
    },
    {
      id: 'board.import',
      label: 'Import…',
      icon: FileUp,
      available: canEdit,
      run: () => importInto(board),
    },
    {
      id: 'board.thumbnail',
      label: 'New picture for the list',
      icon: Image,
      available: canEdit && some,
      run: () => captureBoardThumbnail(board),
    },
  ]
}

/** All that is done on a board by keyboard and palette. */
export function useBoardCommands(board: BoardControl, means: ScreenMeans): void {
  const { canEdit } = board.lists()
  const { stage, tool } = board
  // The result is dropped: the call is there for the subscription, so that the `available` flags
  // below are worked out anew when the selection changes.
  useValue(stage.selected)
  // Where the board may not be edited, these commands are missing from the list, not just
  // unavailable. Copying, exporting and presenting stay outside of it, because they change nothing
  // on the board.
  const editing = (commands: Command[]): Command[] => (canEdit ? commands : [])
  const selected = stage.selected.get().size
  useCommands([
    ...editing(
      allTools.map(({ id, label, icon, key }) => ({
        id: `tool.${id}`,
        label,
        icon,
        shortcut: key,
        group: 'Tools',
        run: () => tool.set(id),
      })),
    ),
    {
      id: 'board.copyThese',
      label: 'Copy',
      icon: Copy,
      available: selected > 0,
      run: () => copyByMenu('copy'),
    },
    ...editing(quickCommands(board)),
    ...editing([
      {
        id: 'board.cut',
        label: 'Cut',
        icon: Scissors,
        available: selected > 0,
        run: () => copyByMenu('cut'),
      },
      {
        id: 'board.paste',
        label: 'Paste',
        icon: ClipboardPaste,
        run: () => pasteByMenu(board, means.at()),
      },
      {
        id: 'board.front',
        label: 'Bring to Front',
        shortcut: ']',
        available: selected > 0,
        run: () => bringToFront(board),
      },
      {
        id: 'board.back',
        label: 'Send to Back',
        shortcut: '[',
        available: selected > 0,
        run: () => sendToBack(board),
      },
      {
        id: 'board.library',
        label: 'Save to the library',
        icon: Star,
        available: selected === 1,
        run() {
          // The `!` leans on `available` above, which asks for exactly one selected element.
          saveToLibrary(stage.selection()[0]!)
          toast.success('Saved to library')
        },
      },
      {
        id: 'board.convert',
        label: 'Change the shape',
        icon: RefreshCcw,
        available: isConvertible(board),
        run: () => convertType(board),
      },
    ]),
    ...editing([
      {
        id: 'board.think',
        label: 'AI Generate',
        icon: Sparkles,
        run: () => means.setThinking(true),
      },
    ]),
    ...fileCommands(board),
    { id: 'board.present', label: 'Present', icon: Play, run: () => means.setPresented(true) },
    {
      id: 'board.laser',
      label: 'Laser pointer',
      icon: WandSparkles,
      shortcut: 'k',
      // Only one light is on at a time: from 'spotlight' this goes straight to 'laser', and from
      // 'laser' to none.
      run: () => means.setLight((now) => (now === 'laser' ? undefined : 'laser')),
    },
    {
      id: 'board.spotlight',
      label: 'Spotlight',
      icon: Flashlight,
      run: () => means.setLight((now) => (now === 'spotlight' ? undefined : 'spotlight')),
    },
    { id: 'board.react', label: 'React', icon: Smile, run: () => means.setReacting((now) => !now) },
    {
      id: 'board.chat',
      label: 'Say something at the pointer',
      icon: MessageCircle,
      shortcut: '/',
      run: means.setChatAt,
    },
  ])

  const announce = useAnnounce()
  // The effect below runs once and would otherwise keep the values of the first render. The ref is
  // written again on each render, so its listeners see the current ones.
  const latest = useRef({ board, means, announce })
  latest.current = { board, means, announce }
  useEffect(() => {
    // Looks at the focused element as well as the target, so that keys and clipboard stay with a
    // text field even when the event is aimed elsewhere.
    const isBusy = (event: Event) =>
      isEditable(event.target) || isOverlayOpen() || isEditable(document.activeElement)
    const follow = (event: KeyboardEvent) => {
      // A key that another handler has already dealt with is left alone, or it would act twice.
      if (event.defaultPrevented || isBusy(event)) return
      const { board: now, means: its, announce: say } = latest.current
      if (act(now, its, (message) => say?.(message), event)) event.preventDefault()
    }
    addEventListener('keydown', follow)
    const end = followClipboard(latest.current.board, isBusy, () => latest.current.means.at())
    return () => {
      removeEventListener('keydown', follow)
      end()
    }
  }, [])
}

const arrows: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Keys that mean something only while nobody writes. Says whether one did. */
function act(
  board: BoardControl,
  means: ScreenMeans,
  say: (message: string) => void,
  event: KeyboardEvent,
): boolean {
  // The order of the branches matters. What stands above the `canEdit` check also works for those
  // who can only look, and a branch that returns false leaves the key to the browser. Tool keys
  // such as 'v' have no branch here; they are given as shortcuts of the commands.
  const { key, code, shiftKey, altKey } = event
  const { stage } = board
  const { canEdit, elements } = board.lists()
  const mod = event.ctrlKey || event.metaKey
  const selected = stage.selected.get().size
  if (mod && key.toLowerCase() === 'a') {
    // Hidden elements are left out, or the next Delete or arrow key would change things that
    // nobody sees.
    stage.select(elements.filter(({ is_visible }) => is_visible).map(({ id }) => id))
    return true
  }
  // Other combinations with Ctrl or Cmd end here, so that Ctrl+C, for one, stays a copy in the
  // browser.
  if (mod) return false
  if (key === 'Escape') {
    // Escape goes back step by step. The light always goes out. With the select tool, a first
    // press clears the selection and the next one leaves the stage, unless a connector was chosen,
    // which is then only let go. Another tool is merely put down and the selection stays. The
    // tests must come before the connector and the tool are reset below.
    means.setLight(() => undefined)
    if (board.tool.get() === 'select' && selected) stage.select([])
    else if (board.tool.get() === 'select' && !board.connector.get()) leaveStage(event)
    board.connector.set(undefined)
    board.tool.set('select')
    return false
  }
  // Asks for `code`, because Shift changes `key`: on a US keyboard Shift+1 arrives as '!'. The Alt
  // branches do the same, since Option+C on a Mac types another character.
  if (shiftKey && code === 'Digit1') {
    stage.view.fit(elements)
    return true
  }
  if (altKey && !shiftKey && code === 'KeyC' && selected === 1) {
    copyStyle(stage.selection()[0])
    return true
  }
  const isStep = ['Tab', 'Home', 'End'].includes(key) && !altKey && isOnStage(event)
  // Where somebody has chosen shapes with the pointer, Tab changes what they are.
  if (isStep && (key !== 'Tab' || isWalking(stage) || !canEdit || !isConvertible(board))) {
    const visible = elements.filter(({ is_visible }) => is_visible)
    const next = walk(
      stage,
      readingOrder(visible, ({ type }) => type === 'frame'),
      event,
    )
    // With no further element to go to, the key is left to the browser, so that Tab can carry the
    // focus off the stage.
    if (!next) return false
    const [name, kind] = [keptElements.nameOf(next.element), kindName(next.element)]
    // The set drops the kind where the name is the same word: name 'Frame' and kind 'Frame' are
    // said once, followed by the place. An element without a name is announced by kind and place
    // alone.
    say([...new Set([name?.slice(0, 80), kind]), next.place].filter(Boolean).join(', '))
    return true
  }
  if (!canEdit) return false
  if (altKey && !shiftKey && code === 'KeyV' && selected) {
    pasteStyle(board)
    return true
  }
  // Must stand before the arrow keys, or Alt+ArrowLeft, which goes back a page in many browsers,
  // would nudge the selection.
  if (altKey) return false
  // A connector can be chosen while no element is, so either one is enough.
  if ((key === 'Delete' || key === 'Backspace') && (selected || board.connector.get())) {
    removeSelected(board)
    return true
  }
  const way = arrows[key]
  if (way && selected) {
    // Shift+ArrowLeft moves by [-1 * 10, 0 * 10], ten to the left; without Shift it is one.
    const step = shiftKey ? 10 : 1
    stage.nudge(way[0] * step, way[1] * step)
    return true
  }
  // A tool in hand is put down where one looks.
  if (key === 'Enter' && isOnStage(event) && kinds.has(board.tool.get())) {
    // Comes before the other Enter branch, so a tool in hand makes a new element even while one is
    // selected. The new element is selected first, because the line that starts the writing takes
    // its id from the selection.
    const element = newOfKind(board.tool.get(), stage.view.middle())
    const place = besideOthers(elements, element)
    stage.select(board.create([{ ...element, ...place }]))
    if (kinds.get(element.type)!.isWritten) board.edited.set([...stage.selected.get()][0])
    board.letGoOfTool()
    return true
  }
  if (key === 'Enter' && selected === 1) {
    stage.options().onOpen?.(stage.selection()[0]!)
    return true
  }
  if (key === 'Tab' && selected && isOnStage(event)) {
    // Reached only when the selection is convertible and nobody is walking through the elements;
    // otherwise the step branch above has already returned. Shift turns the direction round.
    convertType(board, shiftKey ? -1 : 1)
    return true
  }
  if (shiftKey && code === 'KeyQ') {
    toggleToolLock(board)
    return true
  }
  if (shiftKey && code === 'KeyI') {
    board.tool.set('eyedropper')
    return true
  }
  return false
}
