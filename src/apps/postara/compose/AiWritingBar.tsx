/*
 * Makes a suggestion from the text of the draft and changes the letter only when somebody chooses
 * to replace it. The suggestion comes from the model through usePostaraAI or, for a tone without
 * the owner's leave, from rewriteTone, and both end in the same result state. Replacing goes
 * through the editor, whose update event carries the text back into the draft that ComposeWindow
 * holds.
 */
import type { Editor } from '@tiptap/core'
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { escapeHtml } from '#lib/text.ts'
import type { MailAccount } from '../records/mail.ts'
import {
  digestsBefore,
  letterLanguages,
  type MailAiRequest,
  usePostaraAI,
} from '../records/mailAi.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { analyzeTone } from './analyzeTone.ts'
import { type ComposeDraft, textOfHtml } from './composeDraft.ts'
import { rewriteTone, type Tone, tones } from './rewriteTone.ts'

/** Help with the letter that is written: by a model where the mailbox's owner lets it read, and by a few rules without. */
export function AiWritingBar({
  account,
  editor,
  draft,
}: {
  account: MailAccount | undefined
  editor: Editor | undefined
  draft: ComposeDraft
}) {
  const { t } = useMailLocale()
  // Filled by the model's call or by the local rules. An empty string hides the whole result
  // section.
  const [result, setResult] = useState('')
  const call = usePostaraAI(setResult)
  const { tonePreference } = useMailPreferences().preferences
  // Without an account, or without ai_since on it, the bar offers just the tone menu and the tone
  // check, which work without the model.
  const mayAsk = Boolean(account?.ai_since)
  // Plain text of the body. While it is empty, the actions that need something to work on are off.
  const written = textOfHtml(draft.body)
  const ask = async (
    action: 'draft_reply' | 'improve' | 'expand' | 'shorten' | 'fix' | 'translate',
    more: object = {},
  ) => {
    if (!account) return
    // The letter's text is the one from the draw in which the button was pressed, and the call
    // starts once the digests have been awaited. What an action adds, such as a tone or a
    // language, is spread last and would win over a field of the same name.
    call.run({
      action,
      account_id: account.id,
      currentDraft: written,
      subject: draft.subject,
      threadMessages: await digestsBefore(draft),
      ...more,
    } as unknown as MailAiRequest)
  }
  const replace = (text: string) => {
    // The suggestion is plain text, so its lines are escaped and wrapped as paragraphs:
    // "Hi\n\nBye" becomes three, with an empty one in the middle, and a "<" stays a character.
    // With emitUpdate the editor reports the change, and ComposeWindow's listener takes the new
    // body into the draft.
    editor?.commands.setContent(
      text
        .split('\n')
        .map((line) => `<p>${escapeHtml(line)}</p>`)
        .join(''),
      { emitUpdate: true },
    )
    // Clearing the result closes the section once its text has gone into the letter.
    setResult('')
  }
  // An action is off for an empty letter unless it passes false. Drafting a reply does so, as it
  // can start from nothing.
  const button = (label: string, run: () => void, isOff = !written) => (
    <Button variant="ghost" size="sm" disabled={call.isRunning || isOff} onClick={run}>
      {label}
    </Button>
  )
  // With leave, the tone goes to the model as an improvement. Otherwise the rules answer at once,
  // and no call is made.
  const restyle = (tone: Tone) =>
    mayAsk ? ask('improve', { tone }) : setResult(rewriteTone(written, tone))
  // While a call runs, the result is drawn without its buttons, so an unfinished text can't be put
  // into the letter. Trying again is offered with the owner's leave only, since it repeats a call
  // to the model.
  return (
    <div className="shrink-0 border-b">
      <div className="flex items-center gap-0.5 overflow-x-auto px-2 py-0.5 [scrollbar-width:none]">
        {call.isRunning ? (
          <Spinner className="mx-1 size-4" />
        ) : (
          <Sparkles aria-hidden className="mx-1 size-4 shrink-0 text-muted-foreground" />
        )}
        {mayAsk &&
          draft.replyToThreadId &&
          button(t('aiBar.draftReply'), () => ask('draft_reply', { tone: tonePreference }), false)}
        <DropdownMenu
          trigger={
            <Button variant="ghost" size="sm" disabled={call.isRunning || !written}>
              {t('aiBar.tone')}
            </Button>
          }
        >
          {tones.map((tone) => (
            <MenuItem key={tone} onClick={() => restyle(tone)}>
              {t(`tone.${tone}`)}
            </MenuItem>
          ))}
        </DropdownMenu>
        <Popover title={t('tone.check')} trigger={button(t('tone.check'), () => {})}>
          <ToneCheck body={draft.body} />
        </Popover>
        {mayAsk && (
          <>
            {button(t('aiBar.expand'), () => ask('expand'))}
            {button(t('aiBar.shorten'), () => ask('shorten'))}
            {button(t('aiBar.fix'), () => ask('fix'))}
            <DropdownMenu
              trigger={
                <Button variant="ghost" size="sm" disabled={call.isRunning || !written}>
                  {t('aiBar.translate')}
                </Button>
              }
            >
              {letterLanguages.map((language) => (
                <MenuItem key={language} onClick={() => ask('translate', { language })}>
                  {language}
                </MenuItem>
              ))}
            </DropdownMenu>
          </>
        )}
        {call.isRunning && button(t('aiBar.stop'), call.stop, false)}
      </div>
      <AiNotice call={call} className="mx-3 mb-2" />
      {result && (
        <section
          aria-label={t('aiResult.heading')}
          className="mx-3 mb-2 grid gap-2 rounded-md bg-muted p-2"
        >
          <p className="max-h-48 overflow-y-auto whitespace-pre-wrap">{result}</p>
          {!call.isRunning && (
            <div className="flex gap-1">
              <Button size="sm" onClick={() => replace(result)}>
                {t('aiResult.replace')}
              </Button>
              <Button
                size="sm"
                variant="ghost"
                onClick={() => copyText(result, t('aiResult.copied'))}
              >
                {t('aiResult.copy')}
              </Button>
              {mayAsk && (
                <Button size="sm" variant="ghost" onClick={call.again}>
                  {t('aiResult.retry')}
                </Button>
              )}
              <Button size="sm" variant="ghost" onClick={() => setResult('')}>
                {t('aiResult.discard')}
              </Button>
            </div>
          )}
        </section>
      )}
    </div>
  )
}

/**
 * Judges the body it is given each time it is drawn, so the advice follows the letter. The added
 * break turns "<p>a</p><p>b</p>" into "<p>a</p><br><p>b</p><br>" before the tags are taken out.
 * With no suggestions, a line says that the tone is fine.
 */
function ToneCheck({ body }: { body: string }) {
  const { t } = useMailLocale()
  // Paragraphs stand apart, as they do on screen.
  const { detected, suggestions } = analyzeTone(textOfHtml(body.replaceAll('</p>', '</p><br>')))
  return (
    <div className="grid gap-2">
      <p>{t('tone.sounds', { tone: t(`tone.is.${detected}`) })}</p>
      <ul className="list-disc ps-5 text-muted-foreground">
        {suggestions.map((name) => (
          <li key={name}>{t(`tone.advice.${name}`)}</li>
        ))}
      </ul>
      {suggestions.length === 0 && <p className="text-muted-foreground">{t('tone.fine')}</p>}
    </div>
  )
}
