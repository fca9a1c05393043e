/*
 * Lets an editor change the look of a form and shows the result on one sample question. The theme
 * is read from the form on each render and isn't copied into state. A panel reports a change,
 * write tidies the whole theme and passes it to update, and the form that comes back feeds both
 * the panel and the sample. Without update the fieldset disables its controls, and write does
 * nothing.
 */
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Tabs } from '#core/ui/Tabs.tsx'
import { type FormTheme, readContent, readTheme } from '#lib/forms/form.ts'
import { answerable } from '#lib/forms/logic.ts'
import { playerWords } from '#lib/forms/playerWords.ts'
import { newQuestion } from '#lib/forms/questionTypes.ts'
import type { FormTabProps } from '../form/allTabs.ts'
import { usePreviewMode } from '../parts/usePreviewMode.tsx'
import { FormPlayer } from '../player/FormPlayer.tsx'
import { usePlayer } from '../player/usePlayer.ts'
import type { Form } from '../records/forms.ts'
import { BackgroundPanel } from './BackgroundPanel.tsx'
import { ColorsPanel } from './ColorsPanel.tsx'
import { FontPanel } from './FontPanel.tsx'
import { LayoutPanel } from './LayoutPanel.tsx'
import { LogoPanel } from './LogoPanel.tsx'
import { PresetsPanel } from './PresetsPanel.tsx'

/**
 * What each panel gets. onChange merges into the theme of the current render, so two calls in a
 * row would both start from the same theme and the second would undo the first. Fields that belong
 * together go into one call.
 */
export interface PanelProps {
  theme: FormTheme
  /** Writes some fields; the others stay. */
  onChange: (fields: Partial<FormTheme>) => void
  /** Writes all of it, as a preset does. */
  onReplace: (theme: FormTheme) => void
}

/**
 * The order here is the order of the tabs, and the keys make up PanelKey, so a new panel needs
 * just an entry here.
 */
const panels = {
  presets: { label: 'Presets', Panel: PresetsPanel },
  font: { label: 'Font', Panel: FontPanel },
  colors: { label: 'Colors', Panel: ColorsPanel },
  background: { label: 'Background', Panel: BackgroundPanel },
  logo: { label: 'Logo', Panel: LogoPanel },
  layout: { label: 'Layout', Panel: LayoutPanel },
}
type PanelKey = keyof typeof panels

/** The look of a form, beside what it makes of the first question. */
export default function DesignTab({ form, update }: FormTabProps) {
  const theme = readTheme(form.theme)
  const [open, setOpen] = useState<PanelKey>('presets')
  const { Panel } = panels[open]
  const { choice, frameClass } = usePreviewMode()
  const write = (next: FormTheme) => {
    // Unset fields are left out instead of stored, which is how a panel's undefined takes a field
    // away. False and 0 are values and stay: from darkMode false, logoUrl '' and buttonColor
    // undefined, only darkMode is written.
    const filled = Object.entries(next).filter(([, value]) => value !== undefined && value !== '')
    update?.({ theme: Object.fromEntries(filled) as never })
  }
  return (
    <div className="flex min-h-0 flex-1 @max-2xl/view:flex-col-reverse">
      <fieldset
        disabled={!update}
        className="flex w-96 shrink-0 flex-col border-r @max-2xl/view:w-full @max-2xl/view:min-h-0 @max-2xl/view:flex-1 @max-2xl/view:border-r-0"
      >
        <Tabs
          label="Parts of the look"
          tabs={Object.entries(panels).map(([value, { label }]) => ({
            value: value as PanelKey,
            label,
          }))}
          value={open}
          onValueChange={setOpen}
          className="shrink-0 [&>:first-child]:px-4"
        />
        <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto p-4">
          <Panel
            theme={theme}
            onChange={(fields) => write({ ...theme, ...fields })}
            onReplace={write}
          />
        </div>
      </fieldset>
      <div className="flex min-h-64 min-w-0 flex-1 flex-col overflow-y-auto @max-2xl/view:flex-none @max-2xl/view:basis-72">
        <div className="flex shrink-0 justify-end border-b px-4 py-2 @max-2xl/view:hidden">
          {choice}
        </div>
        <div className={cn('flex flex-1 flex-col', frameClass)}>
          <Sample form={form} />
        </div>
      </div>
    </div>
  )
}

/**
 * Plays the first answerable question, or a made-up one if the form has none yet. The logic rules
 * are emptied because they may point to questions that aren't in this one-question form. Steps
 * lead nowhere, and a picked file just gives back its name, with no upload.
 */
function Sample({ form }: { form: Form }) {
  const content = readContent(form)
  const [first = newQuestion('multiple_choice', { title: 'How do you like it?' })] = answerable(
    content.questions,
  )
  const shown = { ...content, questions: [first], logic_rules: {} }
  const player = usePlayer({ form: shown, onStep: () => {} })
  return (
    <FormPlayer
      form={shown}
      player={player}
      languages={[]}
      translations={{}}
      words={playerWords(content.language)}
      language={content.language}
      onLanguage={() => {}}
      onFile={async (_, { name }) => name}
      className="flex-1"
    />
  )
}
