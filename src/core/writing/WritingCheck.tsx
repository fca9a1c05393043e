import type { Editor } from '@tiptap/core'
import { CircleCheckBig, RefreshCw } from 'lucide-react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { CheckedBy } from './CheckedBy.tsx'
import { IssueList } from './IssueList.tsx'
import { useEditorCheck } from './useEditorCheck.ts'

export interface WritingCheckProps {
  editor: Editor
}

/** For a panel beside an editor: checks its text as the panel opens, and marks the findings there. */
export default function WritingCheck({ editor }: WritingCheckProps) {
  const { settings, issues, isRunning, error, checked, check, onFixAll, ...actions } =
    useEditorCheck(editor)
  const count = issues?.length ?? 0
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-2">
        <span role="status" className="flex min-w-0 flex-1 items-center gap-2 font-medium">
          {isRunning ? (
            <>
              <Spinner /> Checking…
            </>
          ) : (
            issues && (count === 0 ? 'No issues' : `${count} ${count === 1 ? 'issue' : 'issues'}`)
          )}
        </span>
        {count > 1 && (
          <Button size="sm" onClick={onFixAll}>
            Fix all
          </Button>
        )}
        <Button size="sm" variant="outline" disabled={isRunning} onClick={() => void check()}>
          <RefreshCw aria-hidden /> Check again
        </Button>
      </div>
      {error && (
        <AiNotice error={error} onRetry={check}>
          Without one, only English can be checked.
        </AiNotice>
      )}
      {issues && count === 0 && !isRunning && !error && (
        <EmptyHint
          icon={CircleCheckBig}
          title="Nothing to mend"
          hint="Grammar, spelling and punctuation are fine."
        />
      )}
      {issues && (
        <div>
          <IssueList
            {...actions}
            issues={issues}
            grouping={settings.issueGrouping}
            isCompact={settings.compactView}
          />
        </div>
      )}
      {checked && !isRunning && <CheckedBy {...checked} />}
    </div>
  )
}
