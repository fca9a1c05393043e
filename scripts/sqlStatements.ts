/** One statement of a script, with the comment that stands right above it. */
export interface SqlStatement {
  comment: string
  sql: string
}

const token =
  /--[^\n]*|\/\*[\s\S]*?\*\/|'(?:[^']|'')*'|"(?:[^"]|"")*"|(\$[a-z_]*\$)[\s\S]*?\1|\n[ \t]*\n|;|[^\s]/gi

/** The statements of a script, in its order; quoted texts and the bodies of functions are left whole. */
export function sqlStatements(script: string): SqlStatement[] {
  const statements: SqlStatement[] = []
  let comment: string[] = []
  let start = -1
  for (const match of script.matchAll(token)) {
    const [text] = match
    if (start >= 0) {
      if (text !== ';') continue
      statements.push({ comment: comment.join('\n'), sql: script.slice(start, match.index) })
      start = -1
      comment = []
    } else if (text.startsWith('--')) comment.push(text)
    else if (!text.trim()) comment = []
    else if (text !== ';' && !text.startsWith('/*')) start = match.index
  }
  return statements
}
