import { useState } from 'react'
import { RuleList } from './RuleList.tsx'
import { RuleRuns } from './RuleRuns.tsx'
import type { ListedRule, RuleKinds } from './ruleKinds.ts'
import { useRules } from './ruleRecords.ts'

interface AppRulesProps {
  kinds: RuleKinds
  workspaceId: string | undefined
  canEdit: boolean
  /** For the rules of one project or mailbox. */
  scopeId?: string
}

/** All of an app's screen for its rules. `app.open_rules` names the function that does what they say. */
export function AppRules({ kinds, workspaceId, canEdit, scopeId }: AppRulesProps) {
  const { rules, save, toggle, remove } = useRules(kinds, workspaceId, scopeId)
  const [shown, setShown] = useState<readonly ListedRule[]>()
  return (
    <>
      <RuleList
        kinds={kinds}
        rules={rules}
        canEdit={canEdit}
        onSave={save}
        onSwitch={toggle}
        onRemove={remove}
        onShowRuns={(rule) => setShown([rule])}
        onShowLog={() => setShown(rules.data)}
      />
      {shown && <RuleRuns kinds={kinds} rules={shown} onClose={() => setShown(undefined)} />}
    </>
  )
}
