interface AiAction {
  id: string
  label: string
  /** Whether it can't do without a passage. */
  needsText: boolean
}

/** What can be asked for about a passage, in the order offered. */
export const aiActions: readonly AiAction[] = [
  { id: 'improve_writing', label: 'Improve writing', needsText: true },
  { id: 'fix_grammar', label: 'Fix grammar', needsText: true },
  { id: 'shorten', label: 'Make shorter', needsText: true },
  { id: 'lengthen', label: 'Make longer', needsText: true },
  { id: 'summarize', label: 'Summarize', needsText: true },
  { id: 'extract_action_items', label: 'Extract action items', needsText: true },
  { id: 'translate', label: 'Translate…', needsText: true },
  { id: 'brainstorm', label: 'Brainstorm ideas', needsText: false },
]

export const languages = [
  'English',
  'Arabic',
  'Spanish',
  'French',
  'German',
  'Portuguese',
  'Chinese',
  'Japanese',
] as const
