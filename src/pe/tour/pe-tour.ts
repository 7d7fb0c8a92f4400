import './pe-tour.css'
import { browserEnv } from '../../kit/env/browser-env.ts'
import { publish, published } from '../../kit/publish.ts'
import { createTours } from './create-tours.ts'
import type { TourTable } from './definition.ts'

const { currentScript } = document
const folder = currentScript instanceof HTMLScriptElement ? currentScript.src : document.baseURI

/** Guided tours for the pages of the desktop workbench. The content has to be on the page before. */
export const PE_TOUR = publish(
  'PE_TOUR',
  createTours(
    browserEnv(),
    published<TourTable>('PE_TOUR_CONTENT') ?? {},
    new URL('pe-tour.css', folder).href,
  ),
)
