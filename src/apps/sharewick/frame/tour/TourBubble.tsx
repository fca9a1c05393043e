import { Popover } from '@base-ui/react/popover'
import { useLayoutEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { StepProgressRing } from './StepProgressRing.tsx'
import { useTour } from './TourProvider.tsx'
import type { TourStep } from './tourSteps.ts'

const findAnchor = ({ anchors }: TourStep) =>
  anchors
    .map((name) => document.querySelector(`[data-tour="${name}"]`))
    .find((element) => element !== null)

/** The tour's current step, beside what it is about. */
export function TourBubble() {
  const { currentStep, currentStepDef, totalSteps, nextStep, prevStep, endTour } = useTour()
  const [anchor, setAnchor] = useState<Element>()
  const [frame, setFrame] = useState<DOMRect>()

  useLayoutEffect(() => {
    if (!currentStepDef) return
    const measure = () => {
      const element = findAnchor(currentStepDef)
      setAnchor(element)
      setFrame(element?.getBoundingClientRect())
    }
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [currentStepDef])

  if (!currentStepDef || !anchor || !frame) return null
  return (
    <Popover.Root open onOpenChange={(_, { reason }) => reason === 'escape-key' && endTour()}>
      <Popover.Portal>
        <span
          aria-hidden
          className="pointer-events-none fixed z-50 rounded-lg outline-2 outline-ring outline-offset-2 transition-all duration-200"
          style={{ top: frame.top, left: frame.left, width: frame.width, height: frame.height }}
        />
        <Popover.Positioner
          anchor={anchor}
          side={frame.width > 400 || frame.top < 44 ? 'bottom' : 'right'}
          align="start"
          sideOffset={12}
          collisionPadding={12}
          className="z-50"
        >
          <Popover.Popup className={cn(popupClass, 'w-80 p-4')}>
            <div className="flex items-start gap-3">
              <StepProgressRing completed={currentStep + 1} total={totalSteps} />
              <div>
                <Popover.Title className="font-semibold">{currentStepDef.title}</Popover.Title>
                <Popover.Description className="mt-1 text-muted-foreground">
                  {currentStepDef.text}
                </Popover.Description>
              </div>
            </div>
            <div className="mt-4 flex justify-end gap-2">
              {currentStep > 0 ? (
                <Button variant="ghost" size="sm" onClick={prevStep}>
                  Back
                </Button>
              ) : (
                <Button variant="ghost" size="sm" onClick={endTour}>
                  Not now
                </Button>
              )}
              <Button size="sm" onClick={nextStep}>
                {currentStep === totalSteps - 1 ? 'Done' : 'Next'}
              </Button>
            </div>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}
