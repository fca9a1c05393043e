import * as actions from '../actions.ts'
import { blockMenu, duplicateBlock, moveBlockDown, moveBlockUp } from '../handle/blockActions.ts'
import type { TextAction } from '../kit.ts'
import { readKeys, type ShortcutConfig, type ShortcutMap, writeKeys } from './shortcuts.ts'

export interface EditorAction {
  id: string
  action: TextAction
  defaultConfig: ShortcutConfig
}

const group = (label: string, held: Record<string, TextAction>) => ({
  label,
  actions: Object.entries(held).map(
    ([id, action]): EditorAction => ({
      id,
      action,
      defaultConfig: readKeys(action.shortcut ?? ''),
    }),
  ),
})

/** Everything in a text that has a key, in the order in which people see it. */
export const actionGroups = [
  group('Words', {
    bold: actions.bold,
    italic: actions.italic,
    underline: actions.underline,
    strike: actions.strike,
    code: actions.code,
    highlight: actions.highlight,
    link: actions.link,
  }),
  group('Paragraphs', {
    paragraph: actions.paragraph,
    heading1: actions.heading1,
    heading2: actions.heading2,
    heading3: actions.heading3,
    bulletList: actions.bulletList,
    orderedList: actions.orderedList,
    taskList: actions.taskList,
    quote: actions.quote,
    codeBlock: actions.codeBlock,
  }),
  group('Blocks', {
    moveBlockUp,
    moveBlockDown,
    duplicateBlock,
    blockMenu,
  }),
  group('Text', { undo: actions.undo, redo: actions.redo, find: actions.find }),
]

export const editorActions = actionGroups.flatMap((each) => each.actions)

const idOf = new Map(editorActions.map(({ id, action }) => [action, id]))

/** The keys of an action as its user knows them. */
export function keysOf(action: TextAction, custom: ShortcutMap): string | undefined {
  const id = idOf.get(action)
  const own = id && custom[id]
  return own ? writeKeys(own) : action.shortcut
}
