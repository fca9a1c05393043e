interface Selection {
  start: number
  end: number
}

/**
 * Puts a prompt into what is being written: in place of the slash that asked for it, else of what is
 * marked. Without a selection, since the field isn't on screen, it goes below the text.
 */
export function insertPrompt(
  text: string,
  prompt: string,
  { slashAt, selection }: { slashAt?: number; selection?: Selection },
): { text: string; caret: number } {
  if (slashAt === undefined && !selection) {
    const whole = text ? `${text}\n${prompt}` : prompt
    return { text: whole, caret: whole.length }
  }
  const isSlash = slashAt !== undefined && text[slashAt] === '/'
  const { start, end } = isSlash
    ? { start: slashAt, end: slashAt + 1 }
    : (selection ?? { start: slashAt!, end: slashAt! })
  return { text: text.slice(0, start) + prompt + text.slice(end), caret: start + prompt.length }
}
