import { pageList } from '../parts/pageList.ts'

/** One answer of an AI tool. */
export interface LegalAiRun {
  id: string
  toolId: string
  toolLabel: string
  /** What the tool was given. */
  input: string
  /** Whose paper it worked on. */
  matterId: string | null
  timestamp: string
  /** Markdown */
  text: string
  /** Decisions in it that don't stand in what the tool was given. */
  unverified: string[]
}

/** The answer as it goes on into papers. The warning goes along: nobody sees there what it came from. */
export const takenText = ({ text, unverified }: Pick<LegalAiRun, 'text' | 'unverified'>): string =>
  unverified.length === 0
    ? text
    : `**Not verified: ${unverified.join('; ')}.** The AI named these from memory. Look each of them up, then delete this paragraph.\n\n${text}`

/** They stay until the page is loaded anew, wherever their reader goes meanwhile. */
export const runs = pageList<LegalAiRun>()
