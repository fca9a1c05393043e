import { useQuery } from '@tanstack/react-query'
import { Languages, Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Page, PageHeader, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { languageOf } from '#lib/forms/languages.ts'
import { readAppSettings, storageKey } from '../appSettings/appSettings.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useForms } from '../records/forms.ts'
import { AddLanguagePicker } from '../translations/AddLanguagePicker.tsx'
import { LanguageCard } from '../translations/LanguageCard.tsx'
import { addToForms, offeredLanguages, removeFromForms, switchInForms } from './languages.ts'
import { type LanguageOfForms, languagesOfForms } from './languagesOfForms.ts'

const states = {
  own: { label: 'Written in it', tone: 'success' },
  offered: { label: 'Offered', tone: 'success' },
  off: { label: 'Switched off', tone: 'neutral' },
  none: { label: 'Not offered', tone: 'neutral' },
} as const

/** The languages of all of somebody's forms. */
export default function LanguagesView() {
  const { workspaceId, userId } = useInquira()
  const { forms } = useForms()
  const query = useQuery(offeredLanguages(workspaceId))
  // In which new forms are written.
  const [settings, keepSettings] = useStoredValue(storageKey, readAppSettings)
  const [chosen, setChosen] = useState<string>()
  const [isAdding, setAdding] = useState(false)
  const own = forms.filter(({ user_id }) => user_id === userId)
  return (
    <Page>
      <PageHeader
        title="Languages"
        description="What your forms are offered in. Publish a form to show visitors what you change here."
        actions={
          <Button onClick={() => setAdding(true)} disabled={own.length === 0}>
            <Plus aria-hidden /> Add language
          </Button>
        }
      />
      {own.length === 0 ? (
        <EmptyState
          icon={Languages}
          title="No forms yet"
          description="Once you have made a form, you can offer it in other languages."
        />
      ) : (
        <QueryView query={query} isEmpty={() => false} failure="The languages could not be loaded.">
          {(offered) => {
            const languages = languagesOfForms(own, offered, settings.language)
            const current = languages.find(({ code }) => code === chosen)
            const idsWith = (language: LanguageOfForms, ...wanted: (keyof typeof states)[]) =>
              language.forms.flatMap(({ form, state }) => (wanted.includes(state) ? form.id : []))
            return (
              <>
                <ul className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3">
                  {languages.map((language) => {
                    const { code, progress, updatedAt, isActive } = language
                    const isDefault = code === settings.language
                    const added = idsWith(language, 'offered', 'off')
                    return (
                      <li key={code}>
                        <LanguageCard
                          code={code}
                          isDefault={isDefault}
                          progress={progress}
                          isChosen={language === current}
                          onSelect={() => setChosen(code)}
                          {...(updatedAt && { updatedAt })}
                          {...(!isDefault && {
                            onSetDefault: () => keepSettings({ ...settings, language: code }),
                          })}
                          {...(!isDefault &&
                            added.length > 0 && {
                              offered: {
                                isOn: isActive,
                                onChange: (isOn) => switchInForms(added, code, isOn),
                              },
                              onRemove: () => removeFromForms(added, code),
                            })}
                        />
                      </li>
                    )
                  })}
                </ul>
                {current && <FormsIn language={current} />}
                {isAdding && (
                  <AddLanguagePicker
                    existingCodes={languages.map(({ code }) => code)}
                    onClose={() => setAdding(false)}
                    onAdd={async (language) => {
                      await addToForms(
                        own.map(({ id }) => id),
                        language,
                      )
                      setChosen(language.code)
                      setAdding(false)
                    }}
                  />
                )}
              </>
            )
          }}
        </QueryView>
      )}
    </Page>
  )
}

function FormsIn({ language: { code, forms } }: { language: LanguageOfForms }) {
  const { open } = useFrame()
  return (
    <Section title={`Your forms in ${languageOf(code).name}`}>
      <Card className="p-0">
        <ul className="divide-y">
          {forms.map(({ form, progress, state }) => (
            <li key={form.id} className="flex min-h-10 items-center gap-3 px-4 py-1.5">
              <button
                type="button"
                dir="auto"
                className="min-w-0 flex-1 truncate py-1 text-left font-medium hover:underline"
                onClick={() => open(`forms/${form.id}/languages`)}
              >
                {form.title}
              </button>
              <span className="text-muted-foreground text-xs tabular-nums">
                {progress.done}/{progress.total}
              </span>
              <span className="w-28">
                <StatusBadge tone={states[state].tone}>{states[state].label}</StatusBadge>
              </span>
            </li>
          ))}
        </ul>
      </Card>
    </Section>
  )
}
