/*
 * Offers the sample workflows as cards with a small map, and makes the chosen one a workflow of
 * the person's own. The copy is stored before the view changes to "workflows".
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { plural } from '#lib/text.ts'
import { WorkflowMinimap } from '../editor/WorkflowMinimap.tsx'
import { sampleWorkflows } from '../model/samples.ts'
import type { RunnelWorkflow } from '../model/workflow.ts'
import { newWorkflow, useDrawings } from '../useDrawings.ts'

/** Drawings to begin with. */
export default function WorkflowTemplates() {
  // latest is asked at the click, so drawings changed since the last rendering aren't lost.
  const { change, latest } = useDrawings()
  const { open } = useFrame()
  const use = ({ name, description, nodes, connections, trigger_type }: RunnelWorkflow) => {
    // The id, status, counters and times come from newWorkflow, so the sample's history stays
    // behind. Nodes and connections are the very arrays of the sample, which is why they have to
    // be replaced and not changed in place.
    const copy = { ...newWorkflow(name), description, nodes, connections, trigger_type }
    // The first in the list is the one that opens.
    change({ workflows: [copy, ...latest().workflows] })
    open('workflows')
  }
  return (
    <div className="grid grid-cols-1 gap-3 @lg/view:grid-cols-2 @4xl/view:grid-cols-3">
      {sampleWorkflows.map((workflow) => (
        <Card key={workflow.id} className="flex flex-col gap-3">
          <WorkflowMinimap nodes={workflow.nodes} connections={workflow.connections} />
          <div className="flex-1">
            <p className="font-medium">{workflow.name}</p>
            <p className="text-muted-foreground">{workflow.description}</p>
          </div>
          <div className="flex items-center justify-between">
            <Badge>{plural(workflow.nodes.length, 'node')}</Badge>
            <Button variant="outline" size="sm" onClick={() => use(workflow)}>
              Use
            </Button>
          </div>
        </Card>
      ))}
    </div>
  )
}
