import { Check } from 'lucide-react'
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { useModulePrefs } from '../modules/modulePrefs.ts'
import { useHomeCountry } from '../payroll/people/employees.ts'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import { BusinessQuestions } from './BusinessQuestions.tsx'
import { presetFromAnswers } from './preset.ts'

/** What the company said of itself when it was set up, and the modules that follow from it. */
export default function BusinessProfilePanel() {
  const panel = useSettingsObject('onboarding')
  const { importPreset } = useModulePrefs()
  const [switches, setSwitches] = useState(true)
  const isPaidHere = useHomeCountry() !== undefined
  const answers = panel.values.answers
  const preset = presetFromAnswers(answers)

  const save = async () => {
    const isSaved = await panel.save({ success: 'Business profile saved' })
    if (isSaved && switches) await importPreset(preset.moduleEnabled)
  }

  return (
    <>
      <BusinessQuestions
        answers={answers}
        isPaidHere={isPaidHere || answers.runsPayroll}
        onChange={(change) => panel.edit({ answers: { ...answers, ...change } })}
      />
      <section className="mt-6">
        <h3 className="mb-2 font-medium">What follows</h3>
        <ul className="flex flex-col gap-1.5">
          {preset.summary.map((sentence) => (
            <li key={sentence} className="flex gap-2">
              <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
              {sentence}
            </li>
          ))}
        </ul>
        <div className="mt-4">
          <Checkbox
            label="Switch my modules to match"
            description="Colleagues keep the modules that they have chosen."
            checked={switches}
            onCheckedChange={setSwitches}
          />
        </div>
      </section>
      <SettingsSave state={panel} onSave={save} />
    </>
  )
}
