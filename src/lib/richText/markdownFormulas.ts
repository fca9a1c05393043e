import type { RichNode } from './document.ts'

/** A fence with its code, a code span, or one of the ways to write a formula. */
const pieces = new RegExp(
  [
    /^[ \t]*(?<fence>`{3,}|~{3,})[\s\S]*?(?:^[ \t]*\k<fence>[^\n]*$|(?![\s\S]))/,
    /`[^`\n]+`/,
    /(?<indent>^[ \t]*)(?:\$\$(?<block>[^$]+)\$\$|\\\[(?<bracketed>[\s\S]+?)\\\])[ \t]*$/,
    /\$\$(?<wide>[^$\n]+)\$\$|\\\((?<round>[^\n]+?)\\\)/,
    /(?<![\\$p{L}\d])\$(?<line>(?![\s$])[^$\n]*[^\s$\\])\$(?![\d$])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gmu',
)

/** Two prices in a sentence are no formula around the words between them. */
const isFormula = (text: string) => /[\\^_={}]/.test(text) || !/\p{L}{2}/u.test(text)

/**
 * Gives each formula of a Markdown text the form of code, in which its signs mean themselves: a block the
 * language `math`, and one within a line what `inLine` makes of it.
 */
export const fenceFormulas = (
  markdown: string,
  inLine: (latex: string, asWritten: string) => string = (_, asWritten) => asWritten,
): string =>
  markdown.replace(pieces, (written, ...rest) => {
    const found = rest.at(-1) as Record<string, string | undefined>
    const block = found.block ?? found.bracketed
    if (block?.trim()) {
      const lines = ['```math', ...block.trim().split('\n'), '```']
      return lines.map((line) => `${found.indent}${line.trim()}`).join('\n')
    }
    const latex = found.wide ?? found.round ?? found.line
    return latex && !latex.includes('`') && isFormula(latex) ? inLine(latex, written) : written
  })

const drawn: Record<string, [type: string, attribute: string]> = {
  math: ['equation', 'latex'],
  mermaid: ['diagram', 'source'],
}

/** Blocks of code that stand for a formula or a diagram, as a page holds these. */
export function withDrawings<Node extends RichNode>(node: Node): Node {
  const [type, attribute] = drawn[String(node.attrs?.language)] ?? []
  if (node.type === 'codeBlock' && type && attribute) {
    const source = (node.content ?? []).map(({ text }) => text).join('')
    return { type, attrs: { [attribute]: source } } as unknown as Node
  }
  return node.content ? { ...node, content: node.content.map(withDrawings) } : node
}
