/** A newsletter as a model writes it, which may end anywhere. */
export interface NewsletterDraft {
  subject: string
  heading: string
  paragraphs: string[]
  button: string
}

/** How a model is asked to write a draft, so that it can be read while it is written. */
export const draftForm =
  'Begin with a line "Subject: …", then a line "# …" with the heading, then the paragraphs with a blank line between them, and, only where there is something to do, a last line "Button: …" with its label.'

/** Reads what is there by now. */
export function readDraft(text: string): NewsletterDraft {
  const draft: NewsletterDraft = { subject: '', heading: '', paragraphs: [], button: '' }
  for (const part of text.split(/\n\s*\n|\n(?=#|Button:)|(?<=^Subject:.*)\n/)) {
    const words = part.trim()
    const [, name, value = ''] = /^\**(Subject|Button|#+)\**:?\**\s*(.*)$/s.exec(words) ?? []
    if (name === 'Subject') draft.subject = value
    else if (name === 'Button') draft.button = value
    else if (name && !draft.heading) draft.heading = value
    else if (words) draft.paragraphs.push(name ? value : words)
  }
  return draft
}
