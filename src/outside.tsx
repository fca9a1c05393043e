import { createRoot } from 'react-dom/client'
import { OutsidePages, openFirst } from '#core/outside/OutsidePages.tsx'
import { findOutsidePage, outsidePages } from './outsidePages.ts'

/** The page's entry for whoever comes by a link. It is bundled apart: see `scripts/outsideBuild.ts`. */

// Our name says nothing to a visitor. What the server knew of the page stays until the page knows more.
if (document.title === 'Sharewick') document.title = ''
await openFirst(findOutsidePage(location.pathname))
createRoot(document.getElementById('root')!).render(<OutsidePages pages={outsidePages} />)
