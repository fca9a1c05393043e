/*
 * Draws the form in which people choose how they work in the editor. There is no draft and no save
 * button: a change goes straight to save from useUserSettings with just the field that changed,
 * and the controls show what that hook hands back. The selects work with strings while the
 * settings hold numbers, so values pass through String on the way in and Number on the way out.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { languageOptions } from '../parts/LanguageName.tsx'
import { useUserSettings } from './userSettings.ts'

/**
 * Pixels as strings, to match String(settings.editor_font_size): a stored 13 becomes '13' and
 * finds the label '13 px'. The usual size has to stay in this list, or a new user would see a
 * value without an option.
 */
const sizes = ['11', '12', '13', '14', '16', '18', '20'].map((value) => ({
  value,
  label: `${value} px`,
}))
/**
 * Percentages for leastMatch, with the sign in the label alone: '75' reads as 75% and is saved as
 * the number 75. The usual 50 is the lowest choice.
 */
const matches = ['50', '60', '70', '75', '80', '85', '90', '95'].map((value) => ({
  value,
  label: `${value}%`,
}))

/**
 * Shares of the source's length, saved as maxRatio. The values are spelled as String writes the
 * number: 1.5 has to be '1.5' and not '1.50', or the stored ratio would match no option.
 */
const ratios = [
  { value: '0', label: 'Any length' },
  { value: '1', label: '100% of the source' },
  { value: '1.25', label: '125% of the source' },
  { value: '1.5', label: '150% of the source' },
  { value: '2', label: '200% of the source' },
]

export default function EditorSettings() {
  // The settings are filled even before the query has answered, since the hook falls back on the
  // usual ones, so the preferences can be taken out of them without a check.
  const { query, settings, save, reset } = useUserSettings()
  const { preferences } = settings
  return (
    <QueryView query={query} failure="The settings could not be loaded.">
      {() => (
        <SettingList>
          <Field layout="row" label="Translate from" help="Proposed for new projects">
            <Combobox
              className="w-48"
              options={languageOptions}
              value={settings.default_source_language}
              onValueChange={(code) => save({ default_source_language: code })}
            />
          </Field>
          <Field layout="row" label="Translate into" help="Proposed for new projects">
            <Combobox
              className="w-48"
              options={languageOptions}
              value={settings.default_target_language}
              onValueChange={(code) => save({ default_target_language: code })}
            />
          </Field>
          <Field layout="row" label="Size of the texts" help="In the editor">
            <Select
              className="w-28"
              options={sizes}
              value={String(settings.editor_font_size)}
              onValueChange={(size) => save({ editor_font_size: Number(size) })}
            />
          </Field>
          <Field
            layout="row"
            label="Fill repetitions"
            help="What you confirm goes into empty segments with the same words and context"
          >
            <Switch
              checked={settings.auto_propagate}
              onCheckedChange={(auto_propagate) => save({ auto_propagate })}
            />
          </Field>
          <Field
            layout="row"
            label="Check before confirming"
            help="Asks first where a check found something"
          >
            <Switch
              checked={preferences.checksOnConfirm}
              onCheckedChange={(checksOnConfirm) => save({ preferences: { checksOnConfirm } })}
            />
          </Field>
          <Field
            layout="row"
            label="Show matches from"
            help="How alike a sentence in the memory has to be"
          >
            <Select
              className="w-28"
              options={matches}
              value={String(preferences.leastMatch)}
              onValueChange={(least) => save({ preferences: { leastMatch: Number(least) } })}
            />
          </Field>
          <Field
            layout="row"
            label="Room for a translation"
            help="A bar shows how much of it is used, as for the buttons of a program"
          >
            <Select
              className="w-40"
              options={ratios}
              value={String(preferences.maxRatio)}
              onValueChange={(ratio) => save({ preferences: { maxRatio: Number(ratio) } })}
            />
          </Field>
          <div className="pt-3">
            <Button variant="outline" size="sm" onClick={() => reset()}>
              Use the usual settings
            </Button>
          </div>
        </SettingList>
      )}
    </QueryView>
  )
}
