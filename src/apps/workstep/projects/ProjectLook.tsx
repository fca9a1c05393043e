import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { projectIcons, workstepColors } from '../records/configs.ts'

interface ProjectLookProps {
  icon: string
  color: string
  onIcon: (icon: string) => void
  onColor: (color: string) => void
}

/** The emoji and the colour by which a project is known. */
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
      </div>
    </Field>
    <Field label="Color" className="col-span-2 pb-1">
      <ColorPalette label="Color" value={color} onChange={onColor} presets={workstepColors} />
    </Field>
  </>
)
