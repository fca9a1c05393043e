export { HireOutsider } from './people/HireOutsider.tsx'
