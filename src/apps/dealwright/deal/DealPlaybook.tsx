/*
 * Shows the checklist, tips and exit criteria that the settings hold for one stage. The first
 * playbook with the given stage id is turned into titled lists, and lists without lines are left
 * out.
 */
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { useCrm } from '../records/crm.ts'

/** What the team wants to have done in a deal's stage. */
export function DealPlaybook({ stageId }: { stageId: string }) {
  const { settings } = useCrm()
  const playbook = settings.playbooks.find((each) => each.stageId === stageId)
  // A stage without a playbook gives three empty lists here, so it ends in the same `null` below
  // as a playbook with nothing in it.
  const parts = [
    ['Checklist', playbook?.checklist ?? []],
    ['Tips', playbook?.tips ?? []],
    ['May go on when', playbook?.exitCriteria ?? []],
  ] as const
  if (parts.every(([, lines]) => lines.length === 0)) return null
  return (
    <Collapsible title="Playbook of this stage">
      {parts.map(
        ([title, lines]) =>
          lines.length > 0 && (
            <div key={title} className="not-first:mt-2">
              <p className="text-muted-foreground text-xs">{title}</p>
              <ul className="list-disc pl-4 marker:text-muted-foreground">
                {lines.map((line) => (
                  <li key={line}>{line}</li>
                ))}
              </ul>
            </div>
          ),
      )}
    </Collapsible>
  )
}
