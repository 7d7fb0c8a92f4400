export { PE_TOUR } from './tour/pe-tour.ts'
