import type { Plugin } from 'vite'

/**
 * What a browser older than `targets.ts` makes of a page is a white screen, or words in place of icons. This
 * script asks for what came with exactly the oldest browsers that we build for, and is written so that any browser
 * can read it. Its word lies above the English errors that such a browser has to tell.
 */
const SCRIPT = `
if (!window.CSSLayerBlockRule) {
  var word = document.createElement('p');
  word.setAttribute('role', 'alert');
  word.style.cssText = 'position:relative;z-index:2147483647;pointer-events:none;margin:0;padding:12px 16px;background:#fff3d6;color:#3d2c00;font-size:16px;line-height:1.5';
  word.appendChild(document.createTextNode('这部手机的浏览器太旧，页面可能打不开或显示不全。请更新手机系统和浏览器，或换用较新的手机。已保存的记录仍在这部手机里。'));
  document.body.insertBefore(word, document.body.firstChild);
}`

/** Has every page say so when the phone's browser is too old for it. It stops nothing. */
export const tellOldBrowsers = (): Plugin => ({
  name: 'tell-old-browsers',
  transformIndexHtml: () => [{ tag: 'script', children: SCRIPT, injectTo: 'body-prepend' }],
})
