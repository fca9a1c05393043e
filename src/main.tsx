import { createRoot } from 'react-dom/client'
import { startSuite } from './startSuite.tsx'

startSuite(createRoot(document.getElementById('root')!))
