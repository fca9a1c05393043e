export { Windows as default } from './SendTimes.tsx'
