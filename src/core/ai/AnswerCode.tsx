import { useMemo } from 'react'
import { useIsCodeFenceIncomplete } from 'streamdown/core'
import { readList, readObject, readText } from '#lib/read.ts'
import { Diagram } from '../richText/blocks/Diagram.tsx'
import { Formula } from '../richText/blocks/Formula.tsx'
import { CodeText } from '../richText/code/CodeText.tsx'

/** A block of code as the renderer knows it: an element around one text, with its language as a class. */
function partsOf(block: unknown) {
  const code = readObject(readList(readObject(block).children)[0])
  const text = readText(readObject(readList(code.children)[0]).value, '').replace(/\n$/, '')
  const names = readList(readObject(code.properties).className).map(String)
  const language = names.find((name) => name.startsWith('language-'))?.slice('language-'.length)
  return { text, language }
}

/** Code in an answer, coloured like that of a page; formulas and diagrams as these are drawn there. */
export function AnswerCode({ node }: { node?: unknown }) {
  const { text, language } = partsOf(node)
  const block = useMemo(
    () => ({ type: 'codeBlock', attrs: { language }, content: [{ type: 'text', text }] }),
    [text, language],
  )
  const isWritten = !useIsCodeFenceIncomplete()
  const code = <CodeText node={block} />
  if (language === 'math' && isWritten) return <Formula latex={text} />
  if (language === 'mermaid' && isWritten) return <Diagram source={text} otherwise={code} />
  return code
}
