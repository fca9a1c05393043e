/*
 * Draws a code element in a dark or light look, coloured and with numbered lines, and puts a plain
 * text field in place of the code while it is written in. `useWriting` tells which of the two it
 * is. The field works on a draft that is saved through `writing.save`, and losing the focus is
 * what ends the writing.
 */
import { fontFamily } from '#core/fonts/fonts.ts'
import { useColouredCode } from '#core/richText/code/CodeText.tsx'
import { grammarOf } from '#core/richText/code/codeLanguages.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import { readNumber, readText } from '#lib/read.ts'
import type { SlideElement } from '../model/slide.ts'
import { useWriting, type Writing } from './writing.ts'

export const codeLanguages = [
  'javascript',
  'typescript',
  'python',
  'go',
  'rust',
  'java',
  'css',
  'html',
  'json',
  'sql',
  'bash',
  'markdown',
]
const sample = "// Your code here\nconst hello = 'world'"
const looks = {
  dark: { background: '#1e1e2e', color: '#cdd6f4', numbers: '#585b70' },
  light: { background: '#f8f9fa', color: '#1e293b', numbers: '#94a3b8' },
}

/** Code in colours, with the numbers of its lines. */
export function CodeDrawing({ element }: { element: SlideElement }) {
  const writing = useWriting()
  const { content, style } = element
  const code = readText(content.code, sample)
  // Whatever isn't 'light' counts as dark, so `looks` has an entry for every stored value.
  const theme = style.theme === 'light' ? 'light' : 'dark'
  const { background, color, numbers } = looks[theme]
  const shown = useColouredCode(code, grammarOf(readText(content.language, 'javascript')))
  // Line breaks plus one, so even empty code has the number 1.
  const lines = code.split('\n').length
  // Numbers are shown unless they are turned off with an explicit false. They give way while
  // writing, since the field scrolls by itself and they would not move with it.
  const hasNumbers = content.showLineNumbers !== false && !writing
  return (
    <div
      data-code={theme}
      className={`flex size-full overflow-hidden whitespace-pre-wrap [overflow-wrap:anywhere] ${theme}`}
      style={{
        background,
        color,
        fontFamily: fontFamily('IBM Plex Mono'),
        fontSize: readNumber(style.fontSize, 14) || 14,
        lineHeight: 1.6,
        borderRadius: readNumber(style.borderRadius, 0),
      }}
    >
      {hasNumbers && (
        <span
          aria-hidden
          className="shrink-0 select-none py-4 pl-4 text-right"
          style={{ color: numbers, minWidth: lines > 99 ? 48 : 32 }}
        >
          {Array.from({ length: lines }, (_, i) => i + 1).join('\n')}
        </span>
      )}
      {writing ? (
        <CodeField element={element} code={code} writing={writing} />
      ) : (
        <code className="min-w-0 flex-1 p-4 pl-2" style={{ font: 'inherit' }}>
          {shown}
        </code>
      )}
    </div>
  )
}

function CodeField({
  element,
  code,
  writing,
}: {
  element: SlideElement
  code: string
  writing: Writing
}) {
  // `onBlur` is taken out of the draft because the field has more to do at that moment. `seen`
  // goes along in the same shape as the new values, and is left out when the draft has none.
  const { onBlur, ...draft } = useDraft(code, (text, seen) =>
    writing.save(element, { code: text }, seen === undefined ? undefined : { code: seen }),
  )
  return (
    <textarea
      // biome-ignore lint/a11y/noAutofocus: it was opened to be written in
      autoFocus
      aria-label="Code"
      spellCheck={false}
      {...draft}
      onBlur={() => {
        // The draft comes first: ending the writing takes the field away, and its text must be
        // handed on before that.
        onBlur()
        writing.end()
      }}
      onKeyDown={(event) => {
        // Escape doesn't discard anything. It takes the focus away, and so goes the same way as a
        // click elsewhere.
        if (event.key === 'Escape') event.currentTarget.blur()
      }}
      className="min-w-0 flex-1 resize-none select-text bg-transparent p-4 outline-none"
      style={{ font: 'inherit', color: 'inherit' }}
    />
  )
}
