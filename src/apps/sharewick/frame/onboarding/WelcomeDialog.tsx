import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { hasTakenTour, useTour } from '../tour/TourProvider.tsx'
import type { CreatedCompany } from './CompanySetup.tsx'

interface WelcomeDialogProps {
  company: CreatedCompany
  onClose: () => void
}

/** Once a company is made: what to do first. */
export function WelcomeDialog({ company, onClose }: WelcomeDialogProps) {
  const { startTour } = useTour()
  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="sm"
      title={`${company.name} is ready`}
      description="In this order the figures come together fastest."
    >
      <DialogBody>
        <ol className="flex flex-col gap-2.5">
          {company.nextSteps.map((step, position) => (
            <li key={step} className="flex gap-3">
              <span className="flex size-5 shrink-0 items-center justify-center rounded-full bg-accent font-medium text-2xs tabular-nums">
                {position + 1}
              </span>
              {step}
            </li>
          ))}
        </ol>
      </DialogBody>
      <DialogFooter>
        {!hasTakenTour() && (
          <Button
            variant="outline"
            onClick={() => {
              onClose()
              startTour()
            }}
          >
            Show me around
          </Button>
        )}
        <Button onClick={onClose}>Get started</Button>
      </DialogFooter>
    </Dialog>
  )
}
