import { createRoot } from 'react-dom/client'
import '#core/theme/styles.css'
import { Gallery } from './Gallery.tsx'

createRoot(document.getElementById('root')!).render(<Gallery />)
