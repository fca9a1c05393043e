import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import type { WorkstepProject } from '../records/projects.ts'

/** Projects to choose from. An icon may be an emoji, a drawn one or the address of a picture. */
export const projectOptions = (projects: readonly WorkstepProject[]) =>
  projects.map(({ id, name, icon }) => ({
    value: id,
    label: name,
    icon: <IconDisplay icon={icon} />,
  }))
