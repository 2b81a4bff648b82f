import type { InvoiceQueue } from '../../queue/invoice-queue';
import { notifyOnce } from '../../shared/notify-once';
import type { HeldClaim } from '../../submissions/records';
import { formatPortalDuplicateText, runText } from '../../submissions/run-text';
import { RunStop } from '../../submissions/stop';
import { changeSubmissions, type Submission } from '../../submissions/submitted';

/**
 * Tells the queue that a document is on the portal. True once it knows; otherwise a later run reports again,
 * unless the record then carries a problem. Whatever comes back, the document is never entered again. Throws
 * the run's stop when the portal holds the document twice.
 */
export async function reportSubmitted(
  queue: InvoiceQueue,
  submission: Submission,
  wasLost = false,
): Promise<boolean> {
  const { internalId, record } = submission;
  const answer = await queue.reportSubmitted(submission, wasLost);
  if (answer.ok) {
    await changeSubmissions([submission], { reported: true });
    return true;
  }
  const { error } = answer;
  if (error === 'PORTAL_DUPLICATE') {
    const { duplicate } = answer;
    const outcome = { reported: true, final: 'duplicate', problem: error, duplicate } as const;
    await changeSubmissions([submission], outcome);
    // The owner removes the second copy on the portal; the run leaves this document alone.
    const text = formatPortalDuplicateText(internalId, duplicate.existing_uuid, duplicate.duplicate_uuid);
    await notifyOnce(`qv-dup-${internalId}`, 'فاتورة مكررة على بوابة الفاتورة الإلكترونية', text);
    throw new RunStop('blocked', error, text);
  }
  const uuid = record.uuid ?? '';
  if (error === 'REPORT_REFUSED') {
    const { refused } = answer;
    await changeSubmissions([submission], { problem: error, refused });
    const text = runText(error, { uuid, why: refused });
    await notifyOnce(`qv-ref-${internalId}`, 'السيرفر رفض تسجيل فاتورة', `${internalId}: ${text}`);
  } else if (error === 'SERVER_STATE_MISMATCH') {
    await changeSubmissions([submission], { problem: error });
    const text = `${internalId}: ${runText(error, { uuid })}`;
    await notifyOnce(`qv-state-${internalId}`, 'فاتورة اتدخلت البوابة والسيرفر مش شايفها', text);
  }
  return false;
}

/** A document that the portal holds twice stops the run only once the others are reported. */
export async function reportAllSubmitted(
  queue: InvoiceQueue,
  submissions: readonly Submission[],
): Promise<void> {
  const failures: unknown[] = [];
  for (const one of submissions) await reportSubmitted(queue, one).catch((failure) => failures.push(failure));
  if (failures.length) throw failures[0];
}

/**
 * Invoices that were refused before anything was submitted. The reason begins with the code by which a later
 * version knows whether it may try again.
 */
export async function reportAllRejected(
  queue: InvoiceQueue,
  claims: readonly HeldClaim[],
  text: string,
): Promise<void> {
  for (const claim of claims) await queue.reportRejected(claim, text);
}
