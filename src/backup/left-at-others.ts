import { groupBy } from '../shared/group-by';
import { newestOfUse } from './cloud';
import { deviceOf } from './envelope/counts';
import type { CloudSnapshot } from './messages';
import { madeAt, type StoredOrigins } from './origins';

/** Of each other device the newest snapshot, where it had saved what isn't here before this one was taken into use. */
export function leftAtOthers(
  listed: readonly CloudSnapshot[],
  { device, taken, begunAt = 0, isComplete }: StoredOrigins,
): CloudSnapshot[] {
  if (isComplete) return [];
  const news = listed.filter((one) => {
    const maker = deviceOf(one);
    return maker && maker !== device && madeAt(one.snapshot_id) > (taken[maker]?.at ?? 0);
  });
  return [...groupBy(news, deviceOf).values()]
    .filter((own) => own.some(({ snapshot_id }) => madeAt(snapshot_id) <= begunAt))
    .flatMap((own) => newestOfUse(own) ?? []);
}
