export { FitCore } from './fitness/fitness-core.ts'
