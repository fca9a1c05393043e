import { useMemo } from 'react'
import { readList, readObject, readText } from '#lib/read.ts'
import { CodeText } from '../richText/code/CodeText.tsx'

/** A block of code as the renderer knows it: an element around one text, with its language as a class. */
function partsOf(block: unknown) {
  const code = readObject(readList(readObject(block).children)[0])
  const text = readText(readObject(readList(code.children)[0]).value, '').replace(/\n$/, '')
  const names = readList(readObject(code.properties).className).map(String)
  const language = names.find((name) => name.startsWith('language-'))?.slice('language-'.length)
  return { text, language }
}

/** Code in an answer, coloured like that of a page. */
export function AnswerCode({ node }: { node?: unknown }) {
  const { text, language } = partsOf(node)
  const block = useMemo(
    () => ({ type: 'codeBlock', attrs: { language }, content: [{ type: 'text', text }] }),
    [text, language],
  )
  return <CodeText node={block} />
}
