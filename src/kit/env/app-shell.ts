/** What the phone app offers a page as `globalThis.peShell`. */
export interface AppShell {
  isNative(): boolean
  platform(): 'android' | 'ios' | 'harmony'
  plugins: AppPlugins
}

export interface AppPlugins {
  PeHttp?: HttpPlugin
  PeLocalNetwork?: { getAddresses(): Promise<{ addresses: string[] }> }
  /** Plugins that a single module uses are typed where that module reads them. */
  [name: string]: unknown
}

export interface HttpPlugin {
  request(call: HttpCall): Promise<{ status: number; data: unknown }>
}

export interface HttpCall {
  url: string
  method: string
  headers: Record<string, string>
  data?: unknown
  responseType: 'json'
  connectTimeout: number
  readTimeout: number
  disableRedirects: true
}

/** A message channel into the app: JSON texts out, message events back through its one handler. */
export interface PushBridge {
  postMessage(text: string): void
  onmessage: ((event: { data: unknown }) => void) | null
}
