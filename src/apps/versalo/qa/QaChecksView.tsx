/*
 * Switches between the issues and the rules, mounting just one of them at a time.
 */
import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { FileIssues } from './FileIssues.tsx'
import { RuleList } from './RuleList.tsx'

const tabs = [
  { value: 'issues', label: 'Issues' },
  { value: 'rules', label: 'Rules' },
] as const

/** What the checks find in a file, and which checks the workspace wants. */
export default function QaChecksView() {
  // Leaving a tab unmounts its view and drops the state held there, such as a rule dialog left
  // open in RuleList.
  const [tab, setTab] = useState<(typeof tabs)[number]['value']>('issues')
  return (
    <>
      <SegmentedControl
        label="What is shown"
        options={[...tabs]}
        value={tab}
        onValueChange={setTab}
        className="shrink-0 self-start"
      />
      {tab === 'issues' ? <FileIssues /> : <RuleList />}
    </>
  )
}
