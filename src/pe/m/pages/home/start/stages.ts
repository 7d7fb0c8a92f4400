/** When each stage of the start was reached, in milliseconds since the page began. */
export interface Startup {
  shell: number
  verified?: number
  config?: number
  /** How often the teacher had to ask for another try. */
  retries: number
}

/** Tells in the settings what took its time, for whoever asks why the page was slow. */
export function startupText({ shell, verified, config, retries }: Startup, ready: number): string {
  const stages = [
    `启动界面就绪 ${shell}`,
    verified !== undefined && `账号核验完成 ${verified}`,
    `配置可用 ${config}`,
    `首页就绪 ${ready}`,
    retries > 0 && `手动重试 ${retries} 次后成功`,
  ]
  return `本次打开首页（累计毫秒） · ${stages.filter(Boolean).join(' · ')}。配置可能来自手机缓存，仅本页显示。`
}
