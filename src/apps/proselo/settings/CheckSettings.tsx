import { AiNotice } from '#core/ai/AiNotice.tsx'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { issueLooks } from '#core/writing/issueLooks.ts'
import { useProseloSettings } from '#core/writing/useProseloSettings.ts'
import { checkTypes } from '#lib/writing/issues.ts'
import { LanguagePicker } from '../checker/LanguagePicker.tsx'
import { ModelPicker } from '../checker/ModelPicker.tsx'
import { readabilityTargets, sensitivities, tones } from './choices.ts'

export default function CheckSettings() {
  const { settings, updateSettings, updateEnabledChecks } = useProseloSettings()
  return (
    <>
      <AiNotice className="mb-6">English is checked on this device.</AiNotice>
      <SettingList title="A new check begins with">
        <Field label="Language" layout="row">
          <LanguagePicker
            value={settings.defaultLanguage}
            onChange={(defaultLanguage) => updateSettings({ defaultLanguage })}
          />
        </Field>
        <Field label="Model" layout="row">
          <ModelPicker
            value={settings.defaultModel}
            onChange={(defaultModel) => updateSettings({ defaultModel })}
          />
        </Field>
      </SettingList>
      <SettingList title="Look for">
        {checkTypes.map((type) => (
          <Field key={type} label={issueLooks[type].label} layout="row">
            <Switch
              checked={settings.enabledChecks[type] ?? false}
              onCheckedChange={(isOn) => updateEnabledChecks({ [type]: isOn })}
            />
          </Field>
        ))}
        <Field
          label="How strict"
          layout="row"
          help="Everything includes names that no dictionary has."
        >
          <Select
            options={sensitivities}
            value={settings.sensitivity}
            onValueChange={(sensitivity) => updateSettings({ sensitivity })}
            className="w-52"
          />
        </Field>
        <Field label="Ignore capital letters" layout="row">
          <Switch
            checked={settings.ignoreCapitalization}
            onCheckedChange={(ignoreCapitalization) => updateSettings({ ignoreCapitalization })}
          />
        </Field>
        <Field label="Ignore passages with numbers" layout="row">
          <Switch
            checked={settings.ignoreNumbers}
            onCheckedChange={(ignoreNumbers) => updateSettings({ ignoreNumbers })}
          />
        </Field>
        <Field label="Show at most" layout="row" help="Issues of one check.">
          <NumericInput
            value={String(settings.maxIssuesLimit)}
            onChange={(typed) => {
              const limit = Math.min(500, Math.floor(Number(typed)))
              if (limit >= 1) updateSettings({ maxIssuesLimit: limit })
            }}
            className="w-24"
          />
        </Field>
      </SettingList>
      <SettingList title="Style">
        <Field label="Tone" layout="row" help="An AI model measures the text against it.">
          <Select
            options={tones}
            value={settings.defaultTone}
            onValueChange={(defaultTone) => updateSettings({ defaultTone })}
            className="w-52"
          />
        </Field>
        <Field label="Written" layout="row">
          <Select
            options={readabilityTargets}
            value={settings.readabilityTarget}
            onValueChange={(readabilityTarget) => updateSettings({ readabilityTarget })}
            className="w-52"
          />
        </Field>
      </SettingList>
      <SettingList>
        <Field
          label="Check while I write"
          layout="row"
          help="At each pause. With an AI model, every check counts towards your monthly AI budget."
        >
          <Switch
            checked={settings.autoAnalyze}
            onCheckedChange={(autoAnalyze) => updateSettings({ autoAnalyze })}
          />
        </Field>
      </SettingList>
    </>
  )
}
