/**
 * Whether a program wrote a mail, such as that somebody is away, and nobody is to answer it. As RFC 3834 has it, and what
 * older programs write instead. People write through lists, too.
 */
export function isAutomatic(header: (name: string) => string | undefined): boolean {
  const value = (name: string) => header(name)?.trim().toLowerCase() ?? ''
  return (
    !['', 'no'].includes(value('auto-submitted')) ||
    value('return-path') === '<>' ||
    ['bulk', 'junk', 'auto_reply'].includes(value('precedence')) ||
    olderMarks.some((name) => value(name) !== '')
  )
}

const olderMarks = ['x-autoreply', 'x-autorespond']

/** The headers that say so. */
export const automaticMarks = ['auto-submitted', 'return-path', 'precedence', ...olderMarks]
