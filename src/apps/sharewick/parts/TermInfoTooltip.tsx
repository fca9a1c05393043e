import type { ComponentProps } from 'react'
import { InfoTooltip } from '#core/ui/InfoTooltip.tsx'
import { findGlossaryEntry, type GlossaryTerm } from './glossary.ts'

interface TermInfoTooltipProps extends Omit<ComponentProps<typeof InfoTooltip>, 'entry'> {
  /** A term that the glossary doesn't know shows nothing. */
  term: GlossaryTerm | (string & {})
}

/** Explains a word of equity where it stands. */
export function TermInfoTooltip({ term, ...props }: TermInfoTooltipProps) {
  return <InfoTooltip entry={findGlossaryEntry(term)} {...props} />
}
