import type { Node } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import { Decoration, type DecorationSet } from '@tiptap/pm/view'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { blockMarks } from '../blockMarks.ts'
import { lateView } from '../lateViews.ts'
import { storedNode } from '../storedNodes.ts'
import { CodeBlockView } from './CodeBlockView.tsx'
import { type Grammar, grammarOf, languageOf } from './codeLanguages.ts'
import { colourCode, loadGrammar } from './colourCode.ts'
import './code.css'

const key = new PluginKey<DecorationSet>('codeColours')

const lineNumber = (number: number) => () => {
  const sign = document.createElement('span')
  sign.className = 'code-line'
  // Drawn by the style, so that it is neither copied nor found.
  sign.dataset.line = String(number)
  return sign
}

function lineNumbers(code: string, start: number): Decoration[] {
  let at = start
  return code.split('\n').map((line, i) => {
    const mark = Decoration.widget(at, lineNumber(i + 1), { side: -1, key: `line ${i + 1}` })
    at += line.length + 1
    return mark
  })
}

/** Code with its colours, its language and its line numbers. */
export const codeBlock = storedNode('codeBlock').extend({
  addOptions() {
    return { ...this.parent?.(), enableTabIndentation: true, tabSize: 2 }
  },
  addNodeView: () => lateView(ReactNodeViewRenderer(CodeBlockView)),
  addProseMirrorPlugins() {
    const { editor } = this
    const awaited = new Set<Grammar>()
    const fetchGrammar = (grammar: Grammar) => {
      if (awaited.has(grammar)) return
      awaited.add(grammar)
      loadGrammar(grammar).then(
        () => {
          if (!editor.isDestroyed) editor.view.dispatch(editor.state.tr.setMeta(key, true))
        },
        () => awaited.delete(grammar),
      )
    }
    const marksOf = (block: Node, position: number): Decoration[] => {
      if (block.type.name !== 'codeBlock') {
        const marks: Decoration[] = []
        if (!block.isTextblock) {
          block.forEach((child, offset) => {
            marks.push(...marksOf(child, position + 1 + offset))
          })
        }
        return marks
      }
      const code = block.textContent
      const start = position + 1
      const grammar = grammarOf(languageOf(block.attrs, code))
      const parts = colourCode(code, grammar)
      if (!parts) fetchGrammar(grammar)
      return [
        ...(parts ?? []).map(({ from, to, className }) =>
          Decoration.inline(start + from, start + to, { class: className }),
        ),
        ...(block.attrs.showLineNumbers === true ? lineNumbers(code, start) : []),
      ]
    }
    return [...(this.parent?.() ?? []), blockMarks(key, marksOf)]
  },
})
