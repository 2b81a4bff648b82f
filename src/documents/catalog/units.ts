import { catalog } from './installed';
import { ETA_UNITS } from './pinned-units';
import type { UnitOption } from './records';

/** The pinned units, then every other one that the tax authority lists. */
export function getAllUnits(): UnitOption[] {
  const units = new Map(ETA_UNITS.map((unit) => [unit.code, unit]));
  for (const unit of catalog.official?.units ?? []) {
    if (unit.code !== '' && !units.has(unit.code)) units.set(unit.code, unit);
  }
  return [...units.values()];
}
