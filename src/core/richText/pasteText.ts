import { Extension } from '@tiptap/core'
import { DOMParser as NodeParser } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { parse } from 'marked'
import { escapeHtml } from '#lib/text.ts'
import { cleanPaste } from './cleanPaste.ts'
import { keepPictures } from './pictures.ts'

/**
 * What nobody writes by chance. A lone "1. May" or "- 5" is no list, and "# install" may be a comment. None
 * begins with \s, which would look through a run of blank lines again from each of them.
 */
const markdownSigns = [
  /^#{1,6} \S.*\n(?:\s*\n|\s*$)/m,
  /^[ \t]*(?:[-*+]|\d+\.) \S.*\n\s*(?:[-*+]|\d+\.) \S/m,
  /^[ \t]*[-*+] \[[ xX]\] \S/m,
  /^```/m,
  /^[ \t]*(?:\|[ \t]*)?:?-{3,}:?[ \t]*\|/m,
  /^> \S/m,
  /\*\*\S(?:[^*\n]*\S)?\*\*/,
  /\[[^\]\n]+\]\(https?:\/\/[^\s)]+\)/,
]

/** Rows and columns without any HTML, as simple programs copy them. */
function tableHtml(text: string): string | undefined {
  const rows = text
    .replace(/\n+$/, '')
    .split('\n')
    .map((line) => line.split('\t'))
  const width = rows[0]!.length
  // Lines that begin with a tab are indented.
  const isTable = rows.length > 1 && width > 1 && rows.every((row) => row.length === width)
  if (!isTable || rows.every(([first]) => !first)) return undefined
  const lines = rows.map((row) => row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join(''))
  return `<table><tr>${lines.join('</tr><tr>')}</tr></table>`
}

/** The HTML that a copied plain text means, where it means more than its letters. */
export function htmlOfText(copied: string): string | undefined {
  const text = copied.replace(/\r\n?/g, '\n')
  const table = tableHtml(text)
  if (table) return table
  if (!markdownSigns.some((sign) => sign.test(text))) return undefined
  return parse(text, { async: false, gfm: true, breaks: true })
}

/** Markdown and plain tables arrive as what they say. Pasted with Shift, a text stays as it is. */
export const PasteText = Extension.create({
  name: 'pasteText',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          // The editor takes nothing for "read it as usual", which the type doesn't say.
          clipboardTextParser: (text, $context, isPlain) => {
            const html = isPlain ? undefined : htmlOfText(text)
            if (!html) return null as never
            const cleaned = cleanPaste(html, keepPictures(editor))
            const { body } = new DOMParser().parseFromString(cleaned, 'text/html')
            return NodeParser.fromSchema(editor.schema).parseSlice(body, { context: $context })
          },
        },
      }),
    ]
  },
})
