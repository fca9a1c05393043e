import katex from 'katex'
import 'katex/dist/katex.min.css'

export const typeset = (latex: string, place: HTMLElement, displayMode: boolean): void =>
  katex.render(latex, place, {
    displayMode,
    throwOnError: false,
    errorColor: 'var(--destructive)',
    // No links, pictures or classes from within a formula.
    trust: false,
    strict: 'ignore',
  })
