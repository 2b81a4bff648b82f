const RULE = '='.repeat(52);

/** What the owner prints or keeps on a stick, to open his snapshots on any computer. */
export function recoveryKit(key: string, now = new Date()): string {
  return [
    RULE,
    '   Quorvalen — Emergency Recovery Kit',
    RULE,
    `تاريخ الإنشاء: ${now.toISOString()}`,
    `مفتاح الطوارئ (Recovery Key): ${key}`,
    '',
    'ملاحظة أمنية:',
    '- احتفظ بهذه البطاقة في مكان آمن (فلاشة / طباعة ورقية).',
    '- عند تغيير الجهاز أو تلف الهارد: سجّل دخولك وأدخل هذا المفتاح لاستعادة كل نسخك السحابية المشفّرة.',
    '- سيرفر كورفالين لا يملك هذا المفتاح أبداً.',
  ].join('\r\n');
}
