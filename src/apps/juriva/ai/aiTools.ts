/*
 * Lists the AI tools a reader can pick, each with its words, icon and colours. The ids are tied to
 * the request type of the `juriva-ai` function, while `toolOf` goes the other way and finds a tool
 * by an id that was stored as a plain string.
 */
import {
  CalendarRange,
  FilePen,
  type LucideIcon,
  Mail,
  MessageSquareText,
  ScrollText,
  TriangleAlert,
} from 'lucide-react'
import type { BodyOf } from '#core/data/functions.ts'

/**
 * Taken from the request body for the action 'tool', so an id that the function doesn't accept
 * fails to compile in the list below.
 */
export type ToolId = Extract<BodyOf<'juriva-ai'>, { action: 'tool' }>['tool']

export interface AiTool {
  id: ToolId
  label: string
  hint: string
  icon: LucideIcon
  /** Its tile's ground. */
  bg: string
  /** Its sign's ink. */
  color: string
  placeholder: string
}

/**
 * Each id is checked, but not that all are present: a tool added to the request type compiles
 * without an entry here. Class names are written out in full because Tailwind finds them by
 * reading the source, not by running it.
 */
export const aiTools: readonly AiTool[] = [
  {
    id: 'draft_clause',
    label: 'Draft a clause',
    hint: 'From a few words on what both sides agreed',
    icon: FilePen,
    bg: 'bg-blue-500/10',
    color: 'text-blue-700 dark:text-blue-300',
    placeholder:
      'Either side may end the lease with six months’ notice, the landlord only for cause.',
  },
  {
    id: 'draft_letter',
    label: 'Draft a letter',
    hint: 'To a client, a court or the other side',
    icon: Mail,
    bg: 'bg-violet-500/10',
    color: 'text-violet-700 dark:text-violet-300',
    placeholder: 'Ask Quayside Estates to withdraw its notice by Friday.',
  },
  {
    id: 'review_risks',
    label: 'Review the risks',
    hint: 'What your client should not sign, and better words',
    icon: TriangleAlert,
    bg: 'bg-amber-500/10',
    color: 'text-amber-700 dark:text-amber-300',
    placeholder: 'Paste the text, or choose a document. Say for whom you read it.',
  },
  {
    id: 'summarize',
    label: 'Summarize',
    hint: 'Two minutes instead of forty pages',
    icon: ScrollText,
    bg: 'bg-emerald-500/10',
    color: 'text-emerald-700 dark:text-emerald-300',
    placeholder: 'Paste the text, or choose a document.',
  },
  {
    id: 'plain_language',
    label: 'Say it plainly',
    hint: 'For clients who are no lawyers',
    icon: MessageSquareText,
    bg: 'bg-teal-500/10',
    color: 'text-teal-700 dark:text-teal-300',
    placeholder: 'Paste what your client has to understand.',
  },
  {
    id: 'timeline',
    label: 'Make a timeline',
    hint: 'Who did what, and what is due',
    icon: CalendarRange,
    bg: 'bg-rose-500/10',
    color: 'text-rose-700 dark:text-rose-300',
    placeholder: 'Paste letters and notes, or choose a document.',
  },
]

/**
 * Takes any string and gives undefined for an id that isn't listed. `RunAnswer` then falls back to
 * the label kept in the run, so an old answer still has a title.
 */
export const toolOf = (id: string): AiTool | undefined => aiTools.find((tool) => tool.id === id)
