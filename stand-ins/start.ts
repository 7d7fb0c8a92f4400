import { rm } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import encodeQR from 'qr'
import { buildSite } from '../build/site.ts'
import { startCloud } from './cloud/index.ts'
import { startComputer } from './computer/index.ts'
import { ownNetwork } from './phone-app/http-client.ts'
import { startPhoneApp } from './phone-app/index.ts'

const { values } = parseArgs({
  options: { port: { type: 'string', default: '8610' }, app: { type: 'boolean', default: false } },
})
const site = fileURLToPath(new URL('../dist', import.meta.url))

const port = Number(values.port)
/** Where a phone in the same network finds this machine, if it can. */
const reachable = ownNetwork().addresses.find(isPrivate)

const host = reachable ?? 'localhost'
const dataDir = (name: string) => fileURLToPath(new URL(`./data/${name}`, import.meta.url))

const cloud = await startCloud({
  port: port + 2,
  host,
  dataDir: dataDir('cloud'),
  adminKey: process.env['PE_ADMIN_KEY'],
}).catch(explainTakenPort)
const computer = await startComputer({ site, port, host, cloud, dataDir: dataDir('computer') }).catch(
  explainTakenPort,
)

await rm(site, { recursive: true, force: true })
await buildSite({ outDir: site, cloudApi: cloud.origin })

const invitation = reachable
  ? `${terminalCode(computer.pairingAddress)}\nThe phone's pages, for a phone in the same network or a browser here:`
  : "The phone's pages, for a browser here (this machine is in no network that a phone could share):"
console.log(`
${invitation}
  ${computer.pairingAddress}
The teacher's computer, where records arrive:
  ${computer.deskAddress}
Its fitness records, with workbooks to try:
  ${computer.fitnessDeskAddress}
Its workbench, with the training desk and the operator's console:
  ${computer.workbenchAddress}
The cloud, with trial accounts, SMS codes and link codes:
  ${cloud.controlAddress}`)

if (values.app) {
  // Always the same port: a browser keeps the app's storage under it.
  const app = await startPhoneApp({ site, cloud, port: port + 1 }).catch(explainTakenPort)
  console.log(`The same pages inside the phone app, to be paired by pasting the first address:
  ${app.open('/pe/m/index.html')}
What the phone app does:
  ${app.open('/app-control/')}`)
}

function explainTakenPort(error: NodeJS.ErrnoException & { port?: number }): never {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${error.port} is taken. Choose another one: npm start -- --port ${port + 10}`)
  process.exit(1)
}

/** Phones take a computer only at such an address. */
function isPrivate(address: string): boolean {
  return /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(address)
}

/** The QR code in half lines, in colours of its own so that a light terminal does not turn it inside out. */
function terminalCode(text: string): string {
  return encodeQR(text, 'ascii', { ecc: 'low' })
    .trimEnd()
    .split('\n')
    .map((line) => `\x1b[97;40m${line}\x1b[0m`)
    .join('\n')
}
