import { type Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { createContext, useContext, useEffect } from 'react'
import { isMacPlatform } from '#core/ui/platform.ts'
import { isOffered } from '../actions.ts'
import { isChosen } from '../blockChoice.ts'
import type { TextAction } from '../kit.ts'
import { editorActions, keysOf } from './editorActions.ts'
import { isSameKeys, pressedKeys, type ShortcutMap } from './shortcuts.ts'

/** The keys that the writer of a text has changed. */
export const UserKeysContext = createContext<ShortcutMap>({})

/** Gives the keys of an action, for its label. */
export function useKeys(): (action: TextAction) => string | undefined {
  const custom = useContext(UserKeysContext)
  return (action) => keysOf(action, custom)
}

/** Has an editor follow them. */
export function useUserKeys(editor: Editor): void {
  const custom = useContext(UserKeysContext)
  useEffect(() => {
    editor.storage.userKeys.custom = custom
  }, [editor, custom])
}

declare module '@tiptap/core' {
  interface Storage {
    userKeys: { custom: ShortcutMap }
  }
}

/** Follows the keys that people know from labels and may have changed. */
export const UserKeys = Extension.create<Record<string, never>, { custom: ShortcutMap }>({
  name: 'userKeys',
  // Before the nodes and marks, which bind the usual keys themselves.
  priority: 900,
  addStorage: () => ({ custom: {} }),
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          handleKeyDown(_, event) {
            const pressed = event.isComposing ? undefined : pressedKeys(event, isMacPlatform())
            if (!pressed) return false
            const { custom } = editor.storage.userKeys
            const asked = editorActions.find(({ id, defaultConfig }) =>
              isSameKeys(custom[id] ?? defaultConfig, pressed),
            )
            if (asked) {
              // A block that the writer has switched off must not come by its node's own key.
              if (!isOffered(asked.action, editor)) return !isChosen(asked.action, editor)
              asked.action.run(editor)
              return true
            }
            // Given up for another key, it would still do what the node or the browser binds to it.
            return editorActions.some(
              ({ id, defaultConfig }) => custom[id] && isSameKeys(defaultConfig, pressed),
            )
          },
        },
      }),
    ]
  },
})
