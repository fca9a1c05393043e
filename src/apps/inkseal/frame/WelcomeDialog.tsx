import { FilePlus2, PenLine, Send } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { useStatusCounts } from '../records/agreements.ts'

const welcomeSteps = [
  { icon: FilePlus2, title: 'Add a document', description: 'Drop the PDF that is to be signed.' },
  { icon: PenLine, title: 'Place the fields', description: 'Say who signs, and where.' },
  { icon: Send, title: 'Send it', description: 'Everyone signs by link, on any device.' },
]

/** Shows someone new the way, until they have dismissed it or there is a first agreement. */
export function WelcomeDialog() {
  const { open } = useFrame()
  const { newAgreement } = useAgreementPlaces()
  const { currentWorkspace } = useWorkspace()
  const { data: agreements } = useStatusCounts(currentWorkspace?.id)
  const [isDismissed, setDismissed] = useStoredValue('inkseal-welcome', (stored) => stored === true)
  const dismiss = (then?: () => void) => () => {
    setDismissed(true)
    then?.()
  }
  return (
    <Dialog
      open={
        newAgreement.available &&
        !isDismissed &&
        agreements !== undefined &&
        Object.keys(agreements).length === 0
      }
      onOpenChange={dismiss()}
      size="sm"
      title={
        <>
          <span className="block font-medium text-primary text-xs">Welcome to Inkseal</span>
          Create your first agreement
        </>
      }
      description="Inkseal keeps the everyday workflow focused on three steps."
    >
      <DialogBody>
        <ol className="flex flex-col gap-3">
          {welcomeSteps.map(({ icon: Icon, title, description }, i) => (
            <li key={title} className="flex items-center gap-3">
              <span
                className={cn(
                  'grid size-9 shrink-0 place-items-center rounded-lg',
                  i === 0 ? 'bg-primary-fill text-white' : 'bg-accent text-muted-foreground',
                )}
              >
                <Icon aria-hidden className="size-4" />
              </span>
              <span>
                <span className="block font-medium">
                  {i + 1}. {title}
                </span>
                <span className="text-muted-foreground">{description}</span>
              </span>
            </li>
          ))}
        </ol>
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" className="mr-auto" onClick={dismiss()}>
          I’ll explore
        </Button>
        <Button variant="outline" onClick={dismiss(() => open('templates'))}>
          Browse templates
        </Button>
        <Button onClick={dismiss(newAgreement.run)}>Create agreement</Button>
      </DialogFooter>
    </Dialog>
  )
}
