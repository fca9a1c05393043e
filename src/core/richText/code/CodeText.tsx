import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { type Grammar, grammarOf, languageOf } from './codeLanguages.ts'
import { colourCode, loadGrammar } from './colourCode.ts'
import './code.css'

/** Code as it is shown: in colours as soon as its grammar is there. */
export function useColouredCode(code: string, grammar: Grammar): ReactNode {
  const [ready, setReady] = useState<Grammar>()
  useEffect(() => {
    let isShown = true
    loadGrammar(grammar).then(
      () => isShown && setReady(grammar),
      () => {
        // It can be read without colours.
      },
    )
    return () => {
      isShown = false
    }
  }, [grammar])
  return useMemo(
    () => (ready === grammar ? withColours(code, grammar) : code),
    [code, grammar, ready],
  )
}

/** A piece of code for readers, coloured as soon as its grammar is there. */
export function CodeText({ node }: { node: RichNode }) {
  const code = useMemo(() => (node.content ?? []).map(({ text = '' }) => text).join(''), [node])
  const grammar = useMemo(() => grammarOf(languageOf(node.attrs ?? {}, code)), [node, code])
  const shown = useColouredCode(code, grammar)
  const caption = textAttribute(node, 'caption')
  return (
    <div className="code-block" data-wrap={node.attrs?.wrap !== false}>
      <pre>
        <code>{shown}</code>
      </pre>
      {caption && <p className="code-caption">{caption}</p>}
    </div>
  )
}

function withColours(code: string, grammar: Grammar): ReactNode[] {
  const pieces: ReactNode[] = []
  let at = 0
  for (const { from, to, className } of colourCode(code, grammar) ?? []) {
    pieces.push(
      code.slice(at, from),
      <span key={from} className={className}>
        {code.slice(from, to)}
      </span>,
    )
    at = to
  }
  return [...pieces, code.slice(at)]
}
