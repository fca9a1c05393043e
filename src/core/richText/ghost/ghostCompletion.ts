import { Extension } from '@tiptap/core'
import { type EditorState, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import './ghost.css'

/** Asks how a text goes on. */
export type RequestSuggestion = (
  context: string,
  signal: AbortSignal,
) => Promise<string | null | undefined>

interface GhostOptions {
  /** Quiet time after the last change before it asks. */
  debounceMs: number
  /** How far back the text reaches that is sent. */
  maxContextChars: number
  minContextChars: number
  requestSuggestion?: RequestSuggestion
}

declare module '@tiptap/core' {
  interface Storage {
    /** Taken away, nothing is asked any more. */
    ghostCompletion: { requestSuggestion?: RequestSuggestion }
  }
}

interface Ghost {
  text: string
  position: number
}

type Change = { show: Ghost } | { dismiss: true }

const key = new PluginKey<Ghost | null>('ghostCompletion')

/** The caret, if it stands at the end of a line of text that someone may want finished. */
function endOfLine({ selection }: EditorState): number | undefined {
  if (!(selection instanceof TextSelection) || !selection.empty) return undefined
  const { $from } = selection
  const { type, content } = $from.parent
  const isProse = !type.spec.code && type.name !== 'codeBlock' && type.name !== 'heading'
  return isProse && $from.parentOffset === content.size ? $from.pos : undefined
}

/** A suggestion begins with a word, and the text may have stopped right behind one. */
function separate(before: string, text: string): string {
  const isWritten = /[^\s([{'"“‘«/-]$/u.test(before) && /^[\p{L}\p{N}(["“‘«]/u.test(text)
  // These are written without blanks.
  const isClose = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}]/u.test(before + text.charAt(0))
  return isWritten && !isClose ? ` ${text}` : text
}

const widget = (text: string) => () => {
  const ghost = document.createElement('span')
  ghost.dataset.aiGhost = 'true'
  ghost.textContent = text
  return ghost
}

/** Offers to go on with the text where the caret rests: Tab takes it, Escape or any other key doesn't. */
export const GhostCompletion = Extension.create<
  GhostOptions,
  { requestSuggestion?: RequestSuggestion }
>({
  name: 'ghostCompletion',
  // Tab means this before it moves a list item, and after a menu that is open.
  priority: 950,
  addOptions: () => ({ debounceMs: 1200, maxContextChars: 1200, minContextChars: 24 }),
  addStorage() {
    return { requestSuggestion: this.options.requestSuggestion }
  },
  addProseMirrorPlugins() {
    const { options, storage } = this
    const { debounceMs, maxContextChars, minContextChars } = options
    let timer: ReturnType<typeof setTimeout> | undefined
    let running: AbortController | undefined

    const cancel = () => {
      clearTimeout(timer)
      running?.abort()
    }
    const ask = async (view: EditorView) => {
      const position = endOfLine(view.state)
      const { requestSuggestion } = storage
      // Others may write on while this window is left.
      if (position === undefined || !requestSuggestion || !view.hasFocus()) return
      const { doc } = view.state
      const context = doc
        .textBetween(Math.max(0, position - maxContextChars), position, '\n', ' ')
        .trimEnd()
      if (context.length < minContextChars) return
      const own = new AbortController()
      running = own
      const found = await requestSuggestion(context, own.signal).catch(() => undefined)
      if (!found || own.signal.aborted || endOfLine(view.state) !== position) return
      const text = separate(view.state.doc.textBetween(position - 1, position), found)
      view.dispatch(view.state.tr.setMeta(key, { show: { text, position } } satisfies Change))
    }
    const wait = (view: EditorView) => {
      cancel()
      if (storage.requestSuggestion) timer = setTimeout(() => void ask(view), debounceMs)
    }

    return [
      new Plugin<Ghost | null>({
        key,
        state: {
          init: () => null,
          apply(transaction, before) {
            const change = transaction.getMeta(key) as Change | undefined
            if (change) return 'show' in change ? change.show : null
            return transaction.docChanged ? null : before
          },
        },
        props: {
          decorations(state) {
            const ghost = key.getState(state)
            if (!ghost) return null
            const sign = Decoration.widget(ghost.position, widget(ghost.text), {
              side: 1,
              ignoreSelection: true,
            })
            return DecorationSet.create(state.doc, [sign])
          },
          handleKeyDown(view, event) {
            const ghost = key.getState(view.state)
            if (!ghost || event.isComposing) return false
            const { tr } = view.state
            tr.setMeta(key, { dismiss: true } satisfies Change)
            if (event.key === 'Escape') {
              view.dispatch(tr)
              return true
            }
            // With the caret elsewhere, Tab is meant for what stands there.
            if (event.key !== 'Tab' || event.shiftKey || endOfLine(view.state) !== ghost.position) {
              return false
            }
            tr.insertText(ghost.text, ghost.position)
            view.dispatch(tr.scrollIntoView())
            return true
          },
        },
        view: () => ({
          update(view, before) {
            const isShown = Boolean(key.getState(view.state))
            const isDismissed = Boolean(key.getState(before)) && !isShown
            if (view.state.doc === before.doc ? isDismissed : !isShown) wait(view)
          },
          destroy: cancel,
        }),
      }),
    ]
  },
})
