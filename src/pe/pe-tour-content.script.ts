export { PE_TOUR_CONTENT } from './tour/pe-tour-content.ts'
