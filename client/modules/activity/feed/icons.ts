/** The icon of a feed item, by its kind. Kinds without an icon of their own get the bell. */
import { newsKind } from '../../../../contract/services/feed.ts';
import type { IconName } from '../../../kit/icons.ts';

const icons: Record<string, IconName> = {
  Drive: 'folder',
  Document: 'worksheet',
  Enquiry: 'question',
  SMS: 'mail',
  Payroll: 'money',
  Library: 'book',
  Leave: 'logout',
  'Unbilled Transaction': 'money',
  'Fee Receipt Generated': 'money',
  'Fee Receipt Cancelled': 'money',
  'Service Withdrawn': 'money',
  'New Product Registered': 'money',
  'New Service Registration': 'money',
  'Outstanding Fees': 'money',
  Notice: 'notice',
  Homework: 'pen',
  Ledger: 'ledger',
  Appointment: 'clock',
  Attendance: 'present',
  'PTM Report': 'people',
  Calendar: 'calendar',
  'Failed Login Attempt': 'lock',
  Ticket: 'ticket',
  Examination: 'learn',
};
export const iconOf = (title: string): IconName => icons[newsKind(title)] ?? 'bell';
