import { createRoot } from 'react-dom/client'
import { OutsidePages } from '#core/outside/OutsidePages.tsx'
import { findOutsidePage, outsidePages } from './outsidePages.ts'

/** The page's entry for whoever comes by a link. It is bundled apart: see `scripts/outsideBuild.ts`. */
void findOutsidePage(location.pathname)?.load()
createRoot(document.getElementById('root')!).render(<OutsidePages pages={outsidePages} />)
