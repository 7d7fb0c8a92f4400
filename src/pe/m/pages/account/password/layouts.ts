/*
 * Describes each password form as data: heading, notes, fields and the label of its button.
 * LAYOUTS maps a mode to a function of the role, and small builders supply the fields that several
 * forms share. The field names are those that checks.ts reads, so a field it demands for a mode
 * must also appear here.
 */
import type { FieldName, PasswordFormMode, Role } from './checks.ts'

export interface FieldLayout {
  name: FieldName
  label: string
  hint: string
  longest: number
  /** What password managers and the keyboard take it for. */
  holds?: 'username' | 'tel' | 'current-password' | 'new-password' | 'one-time-code'
}

export interface FormLayout {
  /** The sign-in form has a welcome in its place. */
  heading?: string
  notes?: string[]
  fields: FieldLayout[]
  submit?: string
}

/**
 * Six long, as the check for the code demands.
 */
const SMS_CODE: FieldLayout = {
  name: 'code',
  label: '短信验证码',
  hint: '6 位数字',
  longest: 6,
  holds: 'one-time-code',
}

function phone(hint = '11 位手机号', label = '手机号'): FieldLayout {
  return { name: 'phone', label, hint, longest: 11, holds: 'tel' }
}

/**
 * The 128 here is a length, while the check counts UTF-8 bytes, so a text that fits can still be
 * refused.
 */
function newPassword(hint = '至少 10 位', label = '新密码'): FieldLayout {
  return { name: 'password', label, hint, longest: 128, holds: 'new-password' }
}

function currentPassword(label: string, hint: string, longest = 128): FieldLayout {
  return { name: 'password', label, hint, longest, holds: 'current-password' }
}

function childInvite(hint: string): FieldLayout {
  return { name: 'inviteCode', label: '孩子邀请码', hint, longest: 64 }
}

/**
 * The record type demands an entry for every mode, even recover-hub, which has neither fields nor
 * a button.
 */
export const LAYOUTS: Readonly<Record<PasswordFormMode, (role: Role) => FormLayout>> = {
  // Here holds replaces the builder's 'tel', marking the phone as the user name that belongs to
  // the password. Teachers get 1024 because their login check accepts older passwords up to that
  // length.
  login: (role) => ({
    fields: [
      { ...phone('请输入手机号'), holds: 'username' },
      currentPassword('密码', '请输入原账号密码', role === 'teacher' ? 1024 : 128),
    ],
    submit: '登录并继续',
  }),
  // A parent gets one more field, the invite code, without which the check refuses the
  // registration.
  register: (role) => ({
    heading: '创建账号',
    notes: role === 'parent' ? ['家长注册时需老师分享的孩子邀请码，验证通过后进入对应学校。'] : [],
    fields: [
      phone(),
      { name: 'name', label: '显示名称', hint: '如：王老师（可自定义）', longest: 24 },
      newPassword('至少 10 位，请牢记', '密码'),
      SMS_CODE,
      ...(role === 'parent' ? [childInvite('老师分享的孩子邀请码')] : []),
    ],
    submit: '注册并登录',
  }),
  'recover-hub': () => ({ heading: '找回密码', fields: [] }),
  reset: () => ({ heading: '重置密码', fields: [phone(), newPassword(), SMS_CODE], submit: '重置密码' }),
  recover: () => ({
    heading: '恢复原账号',
    notes: ['请输入平台工作人员交付的恢复凭证，并验证你的新手机号。恢复成功后仍沿用原账号与学校/孩子关系。'],
    fields: [
      {
        name: 'recoveryTicket',
        label: '恢复凭证（工作人员交付）',
        hint: '15 分钟内有效，单次使用',
        longest: 64,
      },
      phone('接收验证码的新手机号', '新手机号'),
      newPassword(),
      SMS_CODE,
    ],
    submit: '恢复并换绑手机号',
  }),
  bind: () => ({
    heading: '绑定手机号',
    notes: ['绑定手机号后保留原账号与学校、孩子关系。需先在本机登录原身份；无法登录时请使用人工核验恢复。'],
    fields: [phone('要绑定的手机号'), newPassword('为账号设置密码（至少 10 位）'), SMS_CODE],
    submit: '绑定旧账号',
  }),
  // The confirmation box is not among the fields, yet the check requires it along with the
  // password.
  close: () => ({
    heading: '注销账号',
    notes: [
      '注销后本机退出，服务器会话与设备授权被撤销；其他离线设备需联网检查后退出。账号与学校或孩子的关联会解除，清除登录凭据和可清理的个人资料。学校共有的学生、成绩及教学记录会保留；本机教学档案不会自动删除。注销后无法恢复原账号。',
      '家长账号将同时解除所有学校的孩子绑定。教师需先交接学校管理权限。仅有关联码的旧账号，请先绑定手机号并设置密码。',
    ],
    fields: [currentPassword('当前密码', '')],
    submit: '确认注销账号',
  }),
  addSchool: () => ({
    heading: '加入学校',
    fields: [childInvite('新学校老师分享的孩子邀请码')],
    submit: '追加学校',
  }),
}
