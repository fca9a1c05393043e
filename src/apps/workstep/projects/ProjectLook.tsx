/*
 * Offers a row of preset icons, a picker for other icons, and a colour palette, as two fields of a
 * surrounding two-column grid. It holds no state: the parent passes the current icon and colour
 * and must store what the callbacks report, or the marks don't move. An icon that isn't among the
 * presets is shown on the picker's button in place of the plus, so the current choice is always
 * visible.
 */
import { Plus } from 'lucide-react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { IconPicker } from '#core/icons/IconPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { projectIcons, workstepColors } from '../records/configs.ts'

interface ProjectLookProps {
  icon: string
  color: string
  /**
   * Gets a string in every case. When the picker reports no icon, the first preset, 📋, is passed
   * instead, so a project doesn't end up without one.
   */
  onIcon: (icon: string) => void
  onColor: (color: string) => void
}

/** The icon and the colour by which a project is known. */
export const ProjectLook = ({ icon, color, onIcon, onColor }: ProjectLookProps) => (
  <>
    <Field label="Icon" className="col-span-2">
      <div className="flex flex-wrap gap-1">
        {projectIcons.map((each) => (
          <button
            key={each}
            type="button"
            aria-label={each}
            aria-pressed={each === icon}
            onClick={() => onIcon(each)}
            className={cn(
              'grid size-8 place-items-center rounded-md text-base hover:bg-accent',
              each === icon && 'bg-primary-tint ring-2 ring-primary',
            )}
          >
            {each}
          </button>
        ))}
        <IconPicker
          icon={icon}
          onChange={(next) => onIcon(next ?? projectIcons[0]!)}
          trigger={
            <Button variant="outline" aria-label="Another icon" className="h-8">
              {projectIcons.includes(icon) ? <Plus aria-hidden /> : <IconDisplay icon={icon} />}
              More
            </Button>
          }
        />
      </div>
    </Field>
    <Field label="Color" className="col-span-2 pb-1">
      <ColorPalette label="Color" value={color} onChange={onColor} presets={workstepColors} />
    </Field>
  </>
)
