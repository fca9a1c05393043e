/*
 * Offers the languages of letterLanguages in a menu, sends the mail's text to the model and shows
 * the answer below. usePostaraAI runs the request and hands the text back through setTranslation.
 * Hiding and clearing are different things: the first keeps the text for another look, the second
 * drops it.
 */
import { Languages, X } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailMessage } from '../records/mail.ts'
import { letterLanguages, usePostaraAI } from '../records/mailAi.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/** Puts a mail into another language, where the mailbox's owner lets a model read it. */
export function MessageTranslation({ message }: { message: MailMessage }) {
  const { t } = useMailLocale()
  const { account } = useMailAccounts()
  const [translation, setTranslation] = useState('')
  // Kept beside the text for the heading above it, which names the language.
  const [target, setTarget] = useState('')
  const [isHidden, setHidden] = useState(false)
  const call = usePostaraAI(setTranslation)
  const { body_text } = message
  // Stands after the hooks, which must run at every render. Nothing is offered unless the account
  // has ai_since, the mail was received and its text is more than white space.
  if (!account?.ai_since || message.is_sent || !body_text?.trim()) return null
  return (
    <div className="grid justify-items-start gap-2">
      <span className="flex gap-1">
        <DropdownMenu
          trigger={
            <Button variant="ghost" size="sm" busy={call.isRunning}>
              <Languages aria-hidden />
              {t('aiBar.translate')}
            </Button>
          }
        >
          {letterLanguages.map((language) => (
            <MenuItem
              key={language}
              onClick={() => {
                setTarget(language)
                // Somebody who hid the last translation would otherwise not see the new one.
                setHidden(false)
                // The whole body_text goes along as currentDraft, with any earlier mails that are
                // quoted in it.
                void call.run({
                  action: 'translate',
                  account_id: account.id,
                  currentDraft: body_text,
                  language,
                })
              }}
            >
              {language}
            </MenuItem>
          ))}
        </DropdownMenu>
        {translation && !call.isRunning && (
          <>
            <Button variant="ghost" size="sm" onClick={() => setHidden(!isHidden)}>
              {t(isHidden ? 'translation.show' : 'translation.original')}
            </Button>
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={X}
              label={t('translation.clear')}
              onClick={() => setTranslation('')}
            />
          </>
        )}
      </span>
      {translation && !isHidden && (
        <section
          aria-label={t('translation.label')}
          dir="auto"
          className="w-full max-w-prose whitespace-pre-wrap break-words rounded-md bg-muted p-3"
        >
          <p className="mb-2 text-muted-foreground text-xs">
            {t('translation.to', { language: target })}
          </p>
          {translation}
        </section>
      )}
      <AiNotice call={call} />
    </div>
  )
}
