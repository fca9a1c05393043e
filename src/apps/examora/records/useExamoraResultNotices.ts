/*
 * Listens for new results of a workspace, shows a toast for each, and has the lists of results and
 * invitations read anew. The subscription lives as long as the component that uses the hook, and
 * is replaced when the workspace changes.
 */
import { useEffect } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { refreshTables } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'

type Result = Pick<Row<'examora_results'>, 'percentage' | 'passed'>

/**
 * 82 with `passed` true gives "New result: 82% ✓ Passed". Where `passed` is null there is no
 * verdict, and `trim` takes away the space left behind.
 */
export function tellResult({ percentage, passed }: Result): string {
  const verdict = passed === null ? '' : passed ? '✓ Passed' : '✗ Failed'
  return `New result: ${percentage ?? 0}% ${verdict}`.trim()
}

/** Says that a candidate’s result is there, whichever view is open. */
export function useExamoraResultNotices(workspaceId: string): void {
  useEffect(() => {
    // Without a workspace there is nothing to filter by, so no channel is opened.
    if (!workspaceId) return
    const channel = supabase
      .channel(`examora-results-${workspaceId}`)
      .on(
        'postgres_changes',
        {
          event: 'INSERT',
          schema: 'public',
          table: 'examora_results',
          filter: `workspace_id=eq.${workspaceId}`,
        },
        ({ new: row }) => {
          toast.success(tellResult(row as Result), {
            description: 'A candidate just completed an assessment',
            duration: 5000,
          })
          void refreshTables(['examora_results', 'examora_invitations'])
        },
      )
      .subscribe()
    return () => void supabase.removeChannel(channel)
  }, [workspaceId])
}
