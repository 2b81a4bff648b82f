import type { InvoiceQueue } from '../../queue/invoice-queue';
import { areDifferent, likenessOf } from '../../runner/portal/likeness';
import { quietly } from '../../shared/quietly';
import { failureText } from '../../shared/text';
import { hasCompanysKey } from '../company-key/company-mark';
import { sendSettings } from '../settings';
import { isServerSilent } from '../state-client';
import type { LocalQueueAdapter } from './adapter';
import { claimedInvoice, isClaimed, isLeaseOver, tellingPart } from './claims';
import { type LocalStatus, wasRefused } from './records';
import { sentReceipts } from './sent-receipts';

const LEAVING: readonly (LocalStatus | undefined)[] = ['posting', 'attention'];

/** The run's way to the queue that this device keeps. */
export function deviceQueue(adapter: LocalQueueAdapter): InvoiceQueue {
  const isLeaving = (id = '') => LEAVING.includes(adapter.item(id)?.status);

  return {
    keptBy: 'device',
    company: adapter.company,
    items: async () =>
      adapter.items().map((item) => ({ ...item, eta_uuid: item.uuid, toldBy: tellingPart(item, true) })),
    async refresh() {
      quietly(() => hasCompanysKey(adapter.company));
      quietly(() => sendSettings(adapter.company));
      return { ok: true, local: true, total: (await adapter.reload()).length };
    },
    mayEnter: () => hasCompanysKey(adapter.company),
    isInReach: () => !isServerSilent(),
    async decide(decision, ids) {
      const answers = await adapter.decideAll(decision, ids);
      const results = answers.map((answer, index) => ({
        id: ids[index]!,
        ok: answer.ok,
        error: answer.ok ? '' : answer.error,
      }));
      return { ok: true, done: results.filter(({ ok }) => ok).length, results };
    },

    async claim({ ids }) {
      if (!(await hasCompanysKey(adapter.company))) return { ok: true, claimed: [], refused: [], asked: ids };
      // Older versions left a lost invoice so when its owner had it entered again: its fence is closed.
      for (const { id, status, problem } of adapter.items())
        if (ids.includes(id) && status === 'signing' && problem) await adapter.reapprove(id);
      const { claimed, skipped } = await adapter.claimBatch(ids);
      return { ok: true, claimed, refused: skipped, asked: [...claimed, ...skipped].map(({ id }) => id) };
    },
    async renew({ id, claim_token }) {
      const item = adapter.item(id);
      if (!item || !isClaimed(item) || item.claim_token !== claim_token) return undefined;
      // Another device may have taken it over since the claim ran out.
      if (isLeaseOver(item)) return (await adapter.claimBatch([id])).claimed[0];
      return claimedInvoice(item) ?? undefined;
    },
    standOf: async (id) => (isLeaving(id) ? 'leaving' : isClaimed(adapter.item(id)) ? 'claimed' : 'free'),
    announce: (claim) =>
      adapter.posting(claim).catch((failure) => ({ ok: false, error: failureText(failure) })),
    async takeBack(claim) {
      if (isLeaving(claim.id)) await adapter.giveBack(claim);
    },
    async release(claims) {
      if (claims.length > 0) await adapter.release(claims);
      return [];
    },

    async reportSubmitted({ internalId, record }, wasLost) {
      if (wasLost && isLeaving(record.item_id)) {
        const { ok } = await adapter.resolve(record.item_id ?? internalId, true, record.uuid ?? '');
        return ok ? { ok } : { ok, error: 'LATER' };
      }
      const answer = await adapter.reportSubmitted(record, internalId);
      if (typeof answer === 'object') return answer;
      return answer ? { ok: true } : { ok: false, error: 'LATER' };
    },
    async reportLost({ internalId, record }) {
      await adapter.resolve(record.item_id ?? internalId, false, 'NEEDS_ATTENTION');
    },
    reportRejected: (claim, text) => adapter.reportRejected(claim, claim.claim_token, text),
    async reportVerdict({ claim_token = '', likeness }, { id, status, errors = '', uuid }) {
      const item = adapter.item(id);
      const isGivenUp = item?.status === 'rejected' && !wasRefused(item);
      const isOther = likeness && areDifferent(likeness, likenessOf(item?.document));
      // Another device had sent the sale with other content, and a backup brought its record.
      if (status === 'valid' && isGivenUp && isOther) return status;
      const isTold = async () =>
        (status === 'invalid' && (await adapter.reportRejected(id, claim_token, errors))) ||
        (await adapter.setPortalStatus(id, status, { uuid, errors })).ok;
      return (await isTold().catch(() => false)) ? status : 'refused';
    },
    // Only here: the other device may be entering the invoice anew.
    async noteVerdict({ id, status, uuid, errors }) {
      await adapter.setPortalStatus(id, status, { uuid, errors });
    },
    bringBack: (documents) => adapter.bringBack(documents),
    async reportCancelled({ id, uuid }, reason) {
      const item = adapter.items().find((one) => one.id === id || one.uuid === uuid);
      return (await adapter.reportCancelled(item ?? { id }, reason)) ? '' : 'FENCE_CANCEL_REJECTED';
    },
    enterAnew: async (id) => (await adapter.reapprove(id, true)).ok,
    noteReferred: (id, number, referred) => adapter.noteReferred(id, number, referred),
    offerItemCodes: async () => null,
    claimReceipts: (ids) => adapter.claimReceipts(ids),
    takeBackReceipts: (ids) => adapter.takeBackReceipts(ids),
    reportReceipts: (receipts) => adapter.reportReceipts(receipts).catch(() => undefined),
    sentReceipts: (receipts) => sentReceipts(adapter.items(), adapter.company, receipts),
    judgeReceipts: (verdicts) => adapter.judgeReceipts(verdicts),
  };
}
