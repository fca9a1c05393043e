import { AiNotice } from '#core/ai/AiNotice.tsx'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useSuggestions } from '../editor/suggestions.ts'

export default function SuggestionSettings() {
  const { isOn, isKnown, setOn } = useSuggestions()
  return (
    <div className="space-y-4">
      <SettingList>
        <Field
          label="Finish my sentences"
          layout="row"
          help="When you pause at the end of a line, the text before it goes to the AI, which suggests how it goes on. Tab takes the suggestion. Each one counts towards your monthly AI budget."
        >
          <Switch checked={isOn} disabled={!isKnown} onCheckedChange={(next) => void setOn(next)} />
        </Field>
      </SettingList>
      <AiNotice />
    </div>
  )
}
