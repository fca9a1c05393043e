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

/** They stay until the page is loaded anew, wherever their reader goes meanwhile. */
export const runs = pageList<LegalAiRun>()
