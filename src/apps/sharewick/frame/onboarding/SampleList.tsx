import { useQuery } from '@tanstack/react-query'
import { refreshTables } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

/** Ready-made companies to look around in. */
export function SampleList({ onOpen }: { onOpen: (companyId: string) => void }) {
  const { currentWorkspace } = useWorkspace()
  const query = useQuery({
    queryKey: ['sharewick-samples'],
    queryFn: () => import('../../samples/openSampleCompany.ts'),
    staleTime: Number.POSITIVE_INFINITY,
  })
  return (
    <QueryView query={query} failure="The sample companies could not be loaded.">
      {({ samples, openSampleCompany }) => (
        <ul className="divide-y rounded-lg border bg-card">
          {samples.map(({ key, title, description }) => (
            <li key={key} className="flex items-center gap-4 px-4 py-3">
              <div className="min-w-0 flex-1">
                <p className="font-medium">{title}</p>
                <p className="text-muted-foreground">{description}</p>
              </div>
              <Button
                variant="outline"
                size="sm"
                onClick={async () => {
                  const { id } = await openSampleCompany(key, currentWorkspace?.id ?? '')
                  await refreshTables(['sharewick_companies'])
                  onOpen(id)
                }}
              >
                Open
              </Button>
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}
