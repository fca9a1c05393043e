import { AiNotice } from '#core/ai/AiNotice.tsx'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { ChoiceRow, NumberRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import { aiModels, aiSurfaces, dataSharing } from './aiSettings.ts'

const tabs = [
  { value: 'assistant' as const, label: 'Assistant' },
  { value: 'help' as const, label: 'Where it helps' },
  { value: 'privacy' as const, label: 'Privacy' },
]

export default function AIAssistantPanel() {
  const panel = useSettingsObject('ai')
  const [tab, setTab] = useSettingsSubTab(
    'ai-assistant',
    'assistant',
    tabs.map(({ value }) => value),
  )
  const { values, edit } = panel
  return (
    <>
      <AiNotice className="mb-3" />
      <Notice className="mb-3">
        So far the AI reads the receipts of expenses. What is chosen here holds for every other part
        as soon as it asks.
      </Notice>
      <Tabs label="AI assistant" tabs={tabs} value={tab} onValueChange={setTab}>
        <TabPanel value="assistant">
          <SettingList>
            <SwitchRow
              label="The AI may help in these books"
              value={values.enabled}
              onChange={(enabled) => edit({ enabled })}
            />
            <NumberRow
              label="Apply suggestions without asking from"
              help="How sure the AI has to be, from 0 to 1."
              step="0.01"
              value={values.auto_apply_threshold}
              onChange={(auto_apply_threshold) => edit({ auto_apply_threshold })}
            />
            <Field label="Instructions" optional help="What it should know about the company.">
              <Textarea
                value={values.custom_instructions}
                onChange={({ target }) => edit({ custom_instructions: target.value })}
              />
            </Field>
          </SettingList>
          <section className="mt-6">
            <h3 className="mb-2 font-medium">Model</h3>
            <OptionCardPicker
              aria-label="Model"
              value={values.default_model}
              onChange={(default_model) => edit({ default_model })}
              options={aiModels.map(([value, label, description]) => ({
                value: value as string,
                label,
                description,
              }))}
            />
          </section>
        </TabPanel>
        <TabPanel value="help">
          <SettingList>
            {aiSurfaces.map(([key, label, help]) => (
              <SwitchRow
                key={key}
                label={label}
                help={help}
                value={values.surfaces[key] ?? false}
                onChange={(on) => edit({ surfaces: { ...values.surfaces, [key]: on } })}
              />
            ))}
          </SettingList>
        </TabPanel>
        <TabPanel value="privacy">
          <SettingList>
            <ChoiceRow<string>
              label="The AI sees records"
              value={values.data_sharing}
              options={dataSharing}
              onChange={(data_sharing) => edit({ data_sharing })}
            />
            <NumberRow
              label="Keep questions and answers for"
              suffix="days"
              value={values.retention_days}
              onChange={(retention_days) => edit({ retention_days })}
            />
            <SwitchRow
              label="People may opt out"
              value={values.per_user_optout}
              onChange={(per_user_optout) => edit({ per_user_optout })}
            />
          </SettingList>
        </TabPanel>
      </Tabs>
      <SettingsSave
        state={panel}
        onSave={() =>
          panel.save({
            success: 'AI settings saved',
            check: ({ retention_days: days }) =>
              days < 0 || days > 365 ? 'Retention must be between 0 and 365 days' : undefined,
          })
        }
      />
    </>
  )
}
