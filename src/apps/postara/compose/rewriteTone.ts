/**
 * Rewrites a text in one of four tones by pattern replacement alone. The entry function trims the
 * text, picks the style by its name and returns the result; each style runs an ordered list of
 * replacements, and all but the concise one may then add a closing phrase. The styles are plain
 * functions of the text and share no state.
 */
export const tones = ['formal', 'friendly', 'concise', 'persuasive'] as const
export type Tone = (typeof tones)[number]

type Change = readonly [pattern: RegExp, text: string]
/**
 * Each change works on the result of the one before, so the order of a list matters.
 */
const changed = (text: string, changes: readonly Change[]) =>
  changes.reduce((now, [pattern, to]) => now.replace(pattern, to), text)

/** Restyles a text by a few rules, without asking anybody. */
export function rewriteTone(text: string, tone: string): string {
  // Blank text or a tone without a style gives the original back, with its outer whitespace.
  const whole = text.trim()
  const rewrite = whole ? styles[tone as Tone] : undefined
  return rewrite ? rewrite(whole) : text
}

const styles: Record<Tone, (text: string) => string> = {
  // "Hi Ann,\nthanks!" becomes "Dear Ann,\nThank you for your consideration." and then gets "Kind
  // regards" below. Without a greeting in the first line, "Dear Sir/Madam," goes above the text.
  formal(text) {
    const [first = '', ...rest] = text.split('\n').filter((line) => line !== '')
    const greeting = first.replace(/^(hey|hi|hello)\b/i, 'Dear')
    const begun = /^(Dear|To whom)/i.test(greeting)
      ? `${greeting}\n${rest.join('\n')}`
      : `Dear Sir/Madam,\n\n${text}`
    const said = changed(begun, [
      [/thanks!/gi, 'Thank you for your consideration.'],
      [/gonna/gi, 'going to'],
      [/wanna/gi, 'want to'],
      [/can't/gi, 'cannot'],
      [/won't/gi, 'will not'],
      [/don't/gi, 'do not'],
    ])
    // A closing word anywhere in the text keeps a second closing from being added.
    return /regards|sincerely|respectfully/i.test(said) ? said : `${said}\n\nKind regards`
  },
  // Takes back much of what the formal style puts in: its thanks become "Thanks so much!" and its
  // "Kind regards" become "Cheers! 😊".
  friendly(text) {
    const said = changed(text, [
      [/^Dear\s+\w+[,.]?/i, 'Hey there!'],
      [/\bdo not\b/gi, "don't"],
      [/\bcannot\b/gi, "can't"],
      [/\bwill not\b/gi, "won't"],
      [/\bKind regards\b/gi, 'Cheers! 😊'],
      [/\bSincerely\b/gi, 'Talk soon!'],
      [/Thank you for your consideration\./gi, 'Thanks so much!'],
    ])
    // The emoji is added only where no exclamation mark or listed emoji shows warmth yet.
    return /!|😊|🎉/u.test(said) ? said : `${said} 😊`
  },
  // The greeting and closing patterns have no m flag, so they match only at the very start and end
  // of the text. The last trim clears what removed phrases leave at the edges.
  concise: (text) =>
    changed(text, [
      [/I just wanted to (let you know|mention|say) (that )?/gi, ''],
      [/I hope this (email|message) finds you well\.?\s*/gi, ''],
      [/Please do not hesitate to /gi, 'Feel free to '],
      [/As per (our|my) (previous )?(conversation|discussion|email),?\s*/gi, ''],
      [/I would like to take this opportunity to /gi, ''],
      [/At your earliest convenience/gi, 'soon'],
      [/In the event that/gi, 'If'],
      [/At this point in time/gi, 'Now'],
      [/^(Dear|Hello|Hey|Hi)\s+\w+[,.]?\s*/i, ''],
      [/\n\n(Kind regards|Best regards|Sincerely|Cheers|Talk soon)[!.]?\s*$/i, ''],
    ]).trim(),
  persuasive(text) {
    const said = changed(text, [
      [/I think we (should|could)/gi, 'I strongly recommend we'],
      [/maybe we (should|could)/gi, 'we should definitely'],
      [/it would be (nice|good)/gi, 'it would be highly beneficial'],
      [/\bplease consider\b/gi, 'I urge you to consider'],
    ])
    // A text that already asks something gets no further question.
    return said.includes('?')
      ? said
      : `${said}\n\nWhat do you think? I'd love to move forward on this.`
  },
}
