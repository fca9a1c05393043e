/*
 * Lets an author add languages to a form, switch or remove them, and translate the form's texts.
 * The strings are collected from the form as it is now, then compared with the stored translations
 * and with the originals those were made from; that gives the missing and the reworded ones. One
 * language is current at a time, and both the rows and the AI call work on it. Saving by hand and
 * by AI ends in saveTranslations, which is given today's originals along with the texts. Without
 * `update` the tab can be read but not changed.
 */
import { useQuery } from '@tanstack/react-query'
import { Languages, Plus, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { collectTranslatableStrings } from '#lib/forms/collectStrings.ts'
import { readQuestions } from '#lib/forms/form.ts'
import { languageOf } from '#lib/forms/languages.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import type { FormTabProps } from '../form/allTabs.ts'
import { useInquira } from '../parts/useInquira.ts'
import {
  addFormLanguage,
  formTexts,
  originalsOf,
  removeFormLanguage,
  saveTranslations,
  switchFormLanguage,
} from '../records/translations.ts'
import { AddLanguagePicker } from './AddLanguagePicker.tsx'
import { completion, isMissing, isReworded } from './completion.ts'
import { LanguageCard } from './LanguageCard.tsx'
import { TranslationRow } from './TranslationRow.tsx'

/** The languages in which a form is offered, and its texts in each. */
export default function LanguagesTab({ form, update }: FormTabProps) {
  const { workspaceId = '' } = useInquira()
  const query = useQuery(formTexts(form.id))
  const [isAdding, setAdding] = useState(false)
  // A wish rather than the truth: the code may belong to a language that isn't in the list, or not
  // yet. `current` settles what is really shown.
  const [chosen, setChosen] = useState<string>()
  const [onlyMissing, setOnlyMissing] = useState(false)
  // The one list that everything below is measured against. A translation whose key is no longer
  // in it is neither shown nor counted.
  const strings = collectTranslatableStrings(
    readQuestions(form.questions),
    form.title,
    form.description,
    form.language,
  )
  const own = languageOf(form.language)
  // The code and name come in with the call instead of being read from `current`, so choosing
  // another language while it runs can't send the result to the wrong one.
  const help = useAiCall(
    async (
      { code, name, texts }: { code: string; name: string; texts: { key: string; text: string }[] },
      signal,
    ) => {
      // The signal reaches the request alone; the save that follows isn't given it.
      const { translations } = await callFunction(
        'inquira-ai',
        { action: 'translate', workspaceId, from: own.name, to: name, texts },
        signal,
      )
      // An answer without translations saves an empty set. The originals go along so that a later
      // change to the form can be noticed by isReworded.
      await saveTranslations(form.id, code, translations ?? {}, originalsOf(strings))
    },
  )

  return (
    <QueryView query={query} failure="The languages could not be loaded.">
      {({ languages: added, translations, originals, changedAt }) => {
        // What the form is written in by now may have been one of them before.
        const languages = added.filter(({ language_code }) => language_code !== own.code)
        // Falls back to the first language when nothing is chosen or the chosen one has been
        // removed. It is undefined only when no language was added, and then the empty state
        // shows.
        const current =
          languages.find(({ language_code }) => language_code === chosen) ?? languages[0]
        // A language without a single translation has no entry, and the empty object makes its
        // texts count as missing.
        const texts = (current && translations[current.language_code]) ?? {}
        const former = (current && originals[current.language_code]) ?? {}
        // No string is in both lists: missing needs a blank translation, reworded one with words
        // in it. Button and validation texts are in neither, since the player brings them itself.
        const missing = strings.filter((string) => isMissing(string, texts[string.key]))
        const reworded = strings.filter((string) =>
          isReworded(string, texts[string.key], former[string.key]),
        )
        // Looking up by `includes` compares the objects themselves, which works because both lists
        // were filtered from `strings`. With the switch on, button and validation texts disappear
        // too, as they are never missing.
        const shown = strings.filter(
          (string) => !onlyMissing || missing.includes(string) || reworded.includes(string),
        )
        // Counts across the languages together: 40 texts in 3 languages make a total of 120.
        const all = languages.map(({ language_code }) =>
          completion(strings, translations[language_code]),
        )
        const done = sum(all.map((one) => one.done))
        const total = sum(all.map((one) => one.total))
        // The language figure adds one for the form's own. Completeness is rounded down, so 119 of
        // 120 reads 99%, and with nothing to translate it is 100% instead of a division by zero.
        // At most 200 missing texts go into one AI call: of 450, the first 200 are sent, and once
        // they are saved the other 250 are still missing and can be sent next. The row's key is
        // the language code, so choosing another language mounts it afresh and no half-typed draft
        // moves from one language to the next.
        return (
          <div className="mx-auto flex max-w-4xl flex-col gap-8">
            {languages.length > 0 && (
              <FigureRow>
                <Figure label="Languages" value={languages.length + 1} />
                <Figure label="Translated" value={done} />
                <Figure label="Missing" value={total - done} />
                <Figure
                  label="Complete"
                  value={`${total ? Math.floor((done / total) * 100) : 100}%`}
                />
              </FigureRow>
            )}
            <Section
              title="Languages"
              description="Visitors get the one that their browser asks for, and can choose another. Publish the form to show them what you change here."
              actions={
                update && (
                  <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
                    <Plus aria-hidden /> Add language
                  </Button>
                )
              }
            >
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3">
                <li>
                  <LanguageCard code={own.code} isDefault />
                </li>
                {languages.map((language) => (
                  <li key={language.id}>
                    <LanguageCard
                      code={language.language_code}
                      progress={completion(strings, translations[language.language_code])}
                      updatedAt={changedAt[language.language_code]}
                      isChosen={language === current}
                      onSelect={() => setChosen(language.language_code)}
                      {...(update && {
                        offered: {
                          isOn: language.is_active,
                          // Works on the id of the language's row, not on its code. It leaves the
                          // translations shown here as they are.
                          onChange: (isOn) => switchFormLanguage(language.id, isOn),
                        },
                        // The card has asked before this runs. If it was the current language, the
                        // first of those left takes its place.
                        onRemove: () => removeFormLanguage(language.id),
                      })}
                    />
                  </li>
                ))}
              </ul>
            </Section>
            {current ? (
              <Section
                title={`Texts in ${current.language_name}`}
                description={
                  [
                    missing.length > 0 &&
                      `${plural(missing.length, 'text')} to translate. Until then people read them in ${own.name}.`,
                    reworded.length > 0 &&
                      `${plural(reworded.length, 'translation')} to look at again: you have changed what people read in ${own.name}.`,
                  ]
                    .filter(Boolean)
                    .join(' ') || 'Everything is translated.'
                }
                actions={
                  <>
                    <Switch
                      label="Only what is missing"
                      checked={onlyMissing}
                      onCheckedChange={setOnlyMissing}
                    />
                    {update && missing.length > 0 && (
                      <Button
                        variant="outline"
                        size="sm"
                        busy={help.isRunning}
                        onClick={() =>
                          help.run({
                            code: current.language_code,
                            name: current.language_name,
                            texts: missing
                              .slice(0, 200)
                              .map(({ key, defaultValue }) => ({ key, text: defaultValue })),
                          })
                        }
                      >
                        <Sparkles aria-hidden /> Translate them
                      </Button>
                    )}
                  </>
                }
              >
                <AiNotice call={help} />
                <ul className="flex flex-col gap-2">
                  {shown.map((string) => (
                    <li key={string.key}>
                      <TranslationRow
                        key={current.language_code}
                        string={string}
                        from={own}
                        to={languageOf(current.language_code)}
                        text={texts[string.key] ?? ''}
                        isMissing={missing.includes(string)}
                        former={(reworded.includes(string) && former[string.key]) || undefined}
                        onChange={
                          update &&
                          ((key, text) =>
                            void saveTranslations(
                              form.id,
                              current.language_code,
                              { [key]: text },
                              originalsOf(strings),
                            ))
                        }
                      />
                    </li>
                  ))}
                </ul>
              </Section>
            ) : (
              <EmptyState
                icon={Languages}
                title={`Offered in ${own.name} alone`}
                description="Add a language to translate the form’s texts. The player speaks 44 by itself."
              />
            )}
            {isAdding && (
              <AddLanguagePicker
                existingCodes={[own.code, ...languages.map(({ language_code }) => language_code)]}
                onClose={() => setAdding(false)}
                onAdd={async ({ code, name, nativeName }) => {
                  // Awaited so that the dialog closes after the language was added; if this
                  // rejects, the lines below don't run and the dialog stays open.
                  await addFormLanguage({
                    formId: form.id,
                    languageCode: code,
                    languageName: name,
                    nativeName,
                  })
                  // Until the reloaded list holds the new code, `current` stays on the first
                  // language, then moves to this one by itself.
                  setChosen(code)
                  setAdding(false)
                }}
              />
            )}
          </div>
        )
      }}
    </QueryView>
  )
}
