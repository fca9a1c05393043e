export { ContactTimeline as default } from './Touchpoints.tsx'
