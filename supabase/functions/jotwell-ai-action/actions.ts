/** What can be done with a text, as a model is told it. */
export const tasks = {
  improve_writing: 'Improve how the text is written. Keep its meaning, its tone and its form.',
  fix_grammar: 'Correct the spelling, grammar and punctuation of the text. Change nothing else.',
  shorten: 'Make the text shorter. Keep what matters.',
  lengthen: 'Make the text longer, with more detail and explanation. Invent no facts.',
  summarize: 'Summarize the text in a few sentences, or in a short list where that reads better.',
  extract_action_items:
    'List what the text says has to be done: one item a line, as a Markdown list, with who does it and until when where the text says so. If there is nothing to do, say that in one sentence.',
  translate: 'Translate the text. Keep its form.',
  brainstorm:
    'Propose ideas that go further than the text: a list of eight to ten, each in a sentence.',
  continue_writing:
    'Continue the text from where it breaks off, in its own tone, by at most one sentence. Write only what follows, and repeat nothing of the text.',
} as const

export type Action = keyof typeof tasks
