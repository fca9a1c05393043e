import { useFrame } from '#core/frame/useFrame.ts'
import { ProjectPage } from './ProjectPage.tsx'
import { ProjectsHome } from './ProjectsHome.tsx'

/** All projects, or the one that the address names. */
export default function ProjectsView() {
  const { detail } = useFrame()
  const [id] = detail.split(/[/?]/)
  return id ? <ProjectPage key={id} id={id} /> : <ProjectsHome />
}
