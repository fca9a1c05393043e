/*
 * Plays the form in a dialog, in any of its active languages. PreviewDialog gathers content,
 * languages and translations, while Preview holds what changes during a run: the player, the
 * chosen language and the file names. This split is what makes starting again simple, because a
 * new Preview forgets the run and the loaded texts stay.
 */
import { useQuery } from '@tanstack/react-query'
import { RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { type FormContent, readContent } from '#lib/forms/form.ts'
import { languageOf } from '#lib/forms/languages.ts'
import { playerWords } from '#lib/forms/playerWords.ts'
import { usePreviewMode } from '../parts/usePreviewMode.tsx'
import { FormPlayer } from '../player/FormPlayer.tsx'
import type { PickedLanguage } from '../player/LanguagePicker.tsx'
import { usePlayer } from '../player/usePlayer.ts'
import type { Form } from '../records/forms.ts'
import { formTexts } from '../records/translations.ts'

/** The form as visitors would see it now. Nothing of what is answered here is kept. */
export function PreviewDialog({ form, onClose }: { form: Form; onClose: () => void }) {
  const content = readContent(form)
  // Until the texts arrive, the form's own language is the only one offered. It always comes first
  // and is skipped in the list that follows, so it can't appear twice: for a form in en with
  // active en and de and an inactive fr, the choice is en and de.
  const { data } = useQuery(formTexts(form.id))
  // Used as the key of Preview. Raising it from 0 to 1 makes React throw away the old Preview and
  // mount a new one, so answers, language and file names all start over.
  const [round, setRound] = useState(0)
  const { choice, frameClass } = usePreviewMode()
  return (
    <Dialog
      open
      isLive
      size="lg"
      onOpenChange={onClose}
      title="Preview"
      description="As it stands now, also before it is published. Your answers here are not kept."
    >
      <DialogBody className="p-0">
        <div className={frameClass}>
          <Preview
            key={round}
            content={content}
            languages={[
              languageOf(content.language),
              ...(data?.languages ?? []).flatMap(({ language_code, is_active }) =>
                is_active && language_code !== content.language ? languageOf(language_code) : [],
              ),
            ]}
            translations={data?.translations ?? {}}
          />
        </div>
        <div className="flex items-center justify-between border-t px-4 py-2.5">
          {choice}
          <Button variant="outline" size="sm" onClick={() => setRound(round + 1)}>
            <RotateCcw aria-hidden /> Begin again
          </Button>
        </div>
      </DialogBody>
    </Dialog>
  )
}

interface PreviewProps {
  content: FormContent
  languages: readonly PickedLanguage[]
  translations: Record<string, Record<string, string>>
}

function Preview({ content, languages, translations }: PreviewProps) {
  // Starts with the form's own language. Choosing another changes the player's fixed words along
  // with the language it is given.
  const [language, setLanguage] = useState(content.language)
  const [fileNames, setFileNames] = useState<Record<string, string>>({})
  const player = usePlayer({ form: content, onStep: () => {} })
  return (
    <FormPlayer
      form={content}
      player={player}
      languages={languages}
      translations={translations}
      words={playerWords(language)}
      language={language}
      onLanguage={setLanguage}
      fileNames={fileNames}
      onFile={async (_, { name }) => {
        // Nothing is uploaded: the file's name stands for the stored file, and is noted under
        // itself so that the player can look it up.
        setFileNames({ [name]: name })
        return name
      }}
      className="min-h-128"
    />
  )
}
