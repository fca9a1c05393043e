export { Content as default } from './Subjects.tsx'
