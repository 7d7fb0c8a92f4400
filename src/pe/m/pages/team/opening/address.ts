import { isAppOrigin } from '../../../shell/app/origin.ts'

export const trainingRoute = (page: string): string => `/training/index.html#/pages/${page}/index`

/** Where the app sends whoever opens this address; empty when the page is to run. */
export function entryTarget(address: URL, who: { restricted: boolean; hasCloudSession(): boolean }): string {
  if (!isAppOrigin(address)) return ''
  if (who.restricted) return 'training.html?from=team'
  const keys = [...address.searchParams.keys()]
  const isBare = !address.search && !address.hash
  const isReminder = keys.length > 0 && keys.every((key) => key === 'team' || key === 'date')
  return isBare || (isReminder && who.hasCloudSession()) ? trainingRoute('attendance') : ''
}

/** A test task, and the registration for the computer, never go to the cloud. */
export const asksForComputer = ({ searchParams }: URL): boolean =>
  searchParams.has('task') || searchParams.get('mode') === 'local'

/** Team and day that a link names. A team that is named with nothing is an empty text. */
export const planDeepLink = ({ searchParams }: URL) => ({
  teamId: searchParams.getAll('team').at(-1),
  date: searchParams.getAll('date').at(-1) ?? '',
})

/** The address under which a reload finds this team again. */
export function addressOfTeam(address: URL, teamId: string): string {
  const next = new URL(address)
  next.searchParams.set('team', teamId)
  next.searchParams.delete('date')
  return next.href
}
