/*
 * Gives the editor its commands and its keys. `selectionCommands` builds what can be done to the
 * present selection, and `useEditorKeys` registers that together with the commands for the
 * screens. Beside them a window listener hands each key press that nobody has claimed to `act`,
 * whose answer decides whether the browser's own action is stopped. Both ways end in the same deck
 * control, through its stage, its open group or its own methods.
 */
import {
  BringToFront,
  Copy,
  Group,
  Keyboard,
  LayoutGrid,
  Play,
  Replace,
  SendToBack,
  Trash2,
  Ungroup,
} from 'lucide-react'
import { useEffect, useRef } from 'react'
import { isOnStage, leaveStage, walk } from '#core/stage/walk.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { readText } from '#lib/read.ts'
import { placed } from '../model/slide.ts'
import { followClipboard } from './clipboard.ts'
import type { DeckControl } from './deckControl.ts'

export interface EditorScreens {
  present: () => void
  toggleGrid: () => void
  toggleFind: () => void
  showShortcuts: () => void
}

/**
 * Copies lie 20 to the right and 20 down, so one of an element at 100, 40 stands at 120, 60.
 * Inside an open group they are put on the stage directly and selected by their ids; otherwise
 * `deck.add` takes them.
 */
export function duplicateSelected(deck: DeckControl): void {
  const selection = deck.stage.selection()
  if (!selection.length) return
  if (deck.group.get()) {
    const copies = placed(selection).map((each) => ({ ...each, x: each.x + 20, y: each.y + 20 }))
    deck.stage.change(new Map(), copies)
    deck.stage.select(copies.map(({ id }) => id))
  } else deck.add(selection.map((each) => ({ ...each, x: each.x + 20, y: each.y + 20 })))
}

/** What is done to a selection: the same in the menu, the palette and by keyboard. */
export function selectionCommands(deck: DeckControl): Command[] {
  // What is available is worked out at the call, so the list must be built anew when the selection
  // or the right to edit changes.
  const { canEdit } = deck.lists()
  const selection = deck.stage.selection()
  const some = canEdit && selection.length > 0
  const hasGroup = selection.some(({ type }) => type === 'group')
  return [
    {
      id: 'deck.duplicate',
      label: 'Duplicate',
      icon: Copy,
      shortcut: '⌘D',
      available: some,
      run: () => duplicateSelected(deck),
    },
    {
      id: 'deck.front',
      label: 'Bring to Front',
      icon: BringToFront,
      available: some,
      run: () => deck.reorder('front'),
    },
    {
      id: 'deck.forward',
      label: 'Move Forward',
      shortcut: '⌘]',
      available: some,
      run: () => deck.reorder('forward'),
    },
    {
      id: 'deck.backward',
      label: 'Move Backward',
      shortcut: '⌘[',
      available: some,
      run: () => deck.reorder('backward'),
    },
    {
      id: 'deck.back',
      label: 'Send to Back',
      icon: SendToBack,
      available: some,
      run: () => deck.reorder('back'),
    },
    {
      id: 'deck.group',
      label: 'Group',
      icon: Group,
      shortcut: '⌘G',
      available: canEdit && selection.length > 1,
      run: deck.groupSelected,
    },
    {
      id: 'deck.ungroup',
      label: 'Ungroup',
      icon: Ungroup,
      shortcut: '⌘⇧G',
      available: canEdit && hasGroup,
      run: deck.ungroup,
    },
    {
      id: 'deck.remove',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: some,
      run: deck.removeSelected,
    },
  ]
}

const arrows: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** The keys of the editor, besides those of its commands. Says whether one did something. */
function act(
  deck: DeckControl,
  screens: EditorScreens,
  announce: ((message: string) => void) | undefined,
  event: KeyboardEvent,
): boolean {
  const { key, code, shiftKey } = event
  const { stage } = deck
  const { canEdit } = deck.lists()
  const { elements } = stage.options()
  const mod = event.ctrlKey || event.metaKey
  const selected = stage.selected.get()
  const isTyping = isEditable(event.target)
  // F5 comes before the test for typing, so it starts the talk from within a field too. Answering
  // true keeps the browser from reloading the page.
  if (key === 'F5') {
    // What is being typed is stored as its field loses the focus.
    ;(document.activeElement as HTMLElement | null)?.blur?.()
    screens.present()
    return true
  }
  if (isTyping || isOverlayOpen()) return false
  // With Shift held, `key` is another character on many keyboards, such as a brace, so the
  // physical key is compared by `code`.
  if (mod && shiftKey && (code === 'BracketRight' || code === 'BracketLeft') && canEdit) {
    deck.reorder(code === 'BracketRight' ? 'front' : 'back')
    return true
  }
  if (mod && key.toLowerCase() === 'a') {
    stage.select(elements.map(({ id }) => id))
    return true
  }
  // Other combinations are left to the commands and the browser. Shift alone passes, as the arrows
  // below use it.
  if (mod || event.altKey) return false
  // Escape goes outward one step at a press: it clears the selection, then closes the open group
  // and selects it, then leaves the stage. It answers false each time, so the browser's own action
  // is not stopped.
  if (key === 'Escape') {
    const group = deck.group.get()
    if (selected.size) {
      stage.select([])
      announce?.('Selection cleared')
    } else if (group) {
      deck.group.set(undefined)
      stage.select([group])
    } else leaveStage(event)
    return false
  }
  if ((key === 'Delete' || key === 'Backspace') && selected.size && canEdit) {
    deck.removeSelected()
    announce?.('Element deleted')
    return true
  }
  const way = arrows[key]
  // Arrows belong to the selection while there is one. Without it, up and down fall through to the
  // change of slides further below.
  if (way && selected.size) {
    // ArrowRight moves by 1, and with Shift by 10.
    const step = shiftKey ? 10 : 1
    stage.nudge(way[0] * step, way[1] * step)
    return true
  }
  if (key === 'Enter' && selected.size === 1 && isOnStage(event)) {
    // No event is passed, so `onOpen` has no point on the screen to hand on.
    stage.options().onOpen?.(stage.selection()[0]!)
    return true
  }
  if (['Tab', 'Home', 'End'].includes(key) && isOnStage(event)) {
    const next = walk(stage, elements, event)
    // When the walk finds no next element, the key stays unclaimed, and Tab can move the focus on
    // as usual.
    if (!next) return false
    const { type, content } = next.element
    const name = [content.text, content.alt, content.label].map((text) => readText(text, '').trim())
    // The first of text, alt and label that isn't blank is spoken, cut to 80 characters so that a
    // long text doesn't hold up the listener.
    const called = name.find(Boolean)?.slice(0, 80)
    announce?.(`Focused ${type} element, ${next.place}${called ? `: ${called}` : ''}`)
    return true
  }
  // Past here keys change the slide, which they must not do under a selection.
  if (selected.size) return false
  if (key === 'PageDown' || key === 'ArrowDown') {
    deck.goTo(deck.index() + 1)
    return true
  }
  if (key === 'PageUp' || key === 'ArrowUp') {
    deck.goTo(deck.index() - 1)
    return true
  }
  return false
}

/** All that is done in the editor by keyboard and palette. */
export function useEditorKeys(deck: DeckControl, screens: EditorScreens): void {
  const announce = useAnnounce()
  const hasSelection = deck.stage.selected.get().size > 0
  useCommands([
    ...selectionCommands(deck),
    { id: 'deck.present', label: 'Start presentation', icon: Play, run: screens.present },
    {
      id: 'deck.grid',
      label: 'Toggle grid view',
      icon: LayoutGrid,
      shortcut: hasSelection ? undefined : 'g',
      run: screens.toggleGrid,
    },
    {
      id: 'deck.find',
      label: 'Find & Replace',
      icon: Replace,
      shortcut: '⌘F',
      run: screens.toggleFind,
    },
    {
      id: 'deck.shortcuts',
      label: 'Keyboard Shortcuts',
      icon: Keyboard,
      shortcut: '⌘/',
      run: screens.showShortcuts,
    },
  ])
  // The listener below is bound once for a deck, while screens and announcer may be new at each
  // render. Through this ref it finds the newest without being bound again.
  const latest = useRef({ screens, announce })
  latest.current = { screens, announce }
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      // Whoever handled the key before and prevented its default keeps it; without this, one press
      // could act twice.
      if (event.defaultPrevented) return
      const { screens: now, announce: say } = latest.current
      if (act(deck, now, say, event)) event.preventDefault()
    }
    // The target of a clipboard event need not be the field that has the focus, so the active
    // element is asked as well.
    const isBusy = (event: Event) =>
      isEditable(event.target) || isOverlayOpen() || isEditable(document.activeElement)
    addEventListener('keydown', follow)
    const end = followClipboard(deck, isBusy)
    // Both listeners must go together, or an earlier deck would still answer to keys or the
    // clipboard.
    return () => {
      removeEventListener('keydown', follow)
      end()
    }
  }, [deck])
}
