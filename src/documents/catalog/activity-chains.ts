/*
 * Holds a fixed table of twelve business sectors, each with its activity codes and a list of item
 * templates, built once when the module loads. Every item goes through taxed, tableTaxed or
 * untaxed, which take the item key, an eight-digit code, a unit code, a pair of names and a pair
 * of descriptions, Arabic first in both pairs. Activity codes go to codeList as one text separated
 * by spaces; they must stay texts, since 0442 and 0444 would lose their leading zero as numbers.
 * The array type demands at least one chain, so the first can be read without a check for
 * undefined.
 */
import { codeList } from '../codes/code-list';
import { type ChainItem, tableTaxed, taxed, untaxed } from './chain-items';

/** Ready item codes for one line of business. */
export interface ActivityChain {
  /**
   * Tells the chains apart, and differs in all twelve. The type is a plain string, so the compiler
   * notices neither a duplicate nor a misspelt key. An activity code can't take its place, because
   * sectors share some: 8549 stands under it_hosting and education, 5911 under it_hosting and
   * marketing, 7320 under consulting and marketing. A lookup by activity code can therefore meet
   * two chains, and one that stops at the first depends on the table's order. Names and order may
   * change without touching the key, but a key held elsewhere no longer matches once it is renamed
   * here.
   */
  key: string;
  /**
   * The sector's name in Arabic. A chain keeps its two names in separate fields, while its items
   * pass theirs as a pair with the Arabic text first, so copying between the two forms needs care
   * with the order. Both halves of a pair are plain strings, and swapping them in a new item would
   * still compile and show up only as text in the wrong language.
   */
  name_ar: string;
  /**
   * The sector's name in English, not a word for word translation of the Arabic one. The English
   * name of it_hosting mentions hosting where the Arabic has the internet, retail_trade has
   * e-commerce where the Arabic has distribution, and general_services names energy in Arabic
   * only. A search that should find a sector by either wording has to look at both names, and a
   * change to one does not settle what the other should say.
   */
  name_en: string;
  /** The activity codes of the sector. */
  isic: readonly string[];
  /**
   * Item templates in the order written here. The code alone settles neither tax nor unit, so each
   * item states both: 10007592 is taxed for an office lease and untaxed for a home, 10007588 is
   * taxed under it_hosting and untaxed under education, and 10007584 is table taxed per
   * certificate but plainly taxed per square metre. Likewise 10007582 is used with C62, HUR, MON
   * and ANN. Every eight-digit code used in the table is also a built-in brick, so findGpcBrick
   * resolves it even with no classification installed; a new item with another code would lose
   * that. Item keys are unique across all chains, not just within one.
   */
  items: readonly ChainItem[];
}

/** The first chain stands in where none is chosen. */
export const ACTIVITY_CHAINS: readonly [ActivityChain, ...ActivityChain[]] = [
  {
    key: 'it_hosting',
    name_ar: 'تكنولوجيا المعلومات، البرمجيات، الشبكات، الإنترنت والمحتوى الرقمي',
    name_en: 'IT, Software, Hosting, Networks & Digital Content',
    isic: codeList('6201 6202 6209 6311 6312 6110 6190 5911 8549'),
    items: [
      taxed(
        'it-analysis',
        '10007582',
        'C62',
        ['تحليل نظم ودراسة متطلبات', 'Systems analysis and requirements study'],
        [
          'دراسة وتحليل دورة العمل وإعداد متطلبات النظام',
          'Analysis of business processes and system requirements',
        ],
      ),
      taxed(
        'it-dev',
        '10007582',
        'C62',
        ['برمجة وتطوير مواقع وتطبيقات', 'Website and application development'],
        [
          'تصميم وبرمجة مواقع وتطبيقات وبرامج حسب طلب العميل',
          'Custom design and development of websites, applications and software',
        ],
      ),
      taxed(
        'it-db-ops',
        '10007582',
        'C62',
        ['تشغيل وإدارة قواعد بيانات', 'Database operation and administration'],
        [
          'تشغيل قواعد البيانات ومتابعتها وأخذ النسخ الاحتياطية',
          'Operation, monitoring and backup of databases',
        ],
      ),
      taxed(
        'it-train',
        '10007588',
        'HUR',
        ['تدريب حاسب آلي وبرمجيات بالساعة', 'Computer and software training per hour'],
        ['ساعة تدريب على استخدام الحاسب الآلي والبرامج', 'One hour of training on computers and software'],
      ),
      taxed(
        'it-content',
        '10007586',
        'C62',
        ['إنتاج محتوى رقمي', 'Digital content production'],
        ['إعداد وإنتاج محتوى مرئي ومسموع للإنترنت', 'Production of video and audio content for the internet'],
      ),
      taxed(
        'it-data-entry',
        '10007582',
        'C62',
        ['إدخال ومعالجة بيانات', 'Data entry and processing'],
        ['إدخال بيانات ومراجعتها وتجهيزها على الحاسب الآلي', 'Entry, review and preparation of data'],
      ),
      taxed(
        'it-sys-design',
        '10007582',
        'C62',
        ['تصميم نظم حاسب آلي', 'Computer systems design'],
        ['تصميم نظم حاسب آلي متكاملة من أجهزة وبرامج', 'Design of integrated hardware and software systems'],
      ),
      taxed(
        'it-embedded',
        '10007582',
        'C62',
        ['تطوير أنظمة مدمجة', 'Embedded systems development'],
        [
          'تصميم وبرمجة الأنظمة المدمجة والمتحكمات الدقيقة',
          'Design and programming of embedded systems and microcontrollers',
        ],
      ),
      taxed(
        'it-emb-train',
        '10007588',
        'HUR',
        ['تدريب أنظمة مدمجة بالساعة', 'Embedded systems training per hour'],
        [
          'ساعة تدريب على تصميم وبرمجة الأنظمة المدمجة',
          'One hour of training on embedded systems design and programming',
        ],
      ),
      taxed(
        'it-net-design',
        '10007587',
        'C62',
        ['تصميم وتنفيذ شبكات', 'Network design and implementation'],
        ['تصميم وتركيب وتشغيل شبكات الحاسب الآلي', 'Design, setup and commissioning of computer networks'],
      ),
      taxed(
        'it-net-mgmt',
        '10007587',
        'MON',
        ['إدارة وصيانة شبكات شهرية', 'Network management and maintenance monthly'],
        [
          'عقد شهري لإدارة ومتابعة وصيانة الشبكات',
          'Monthly contract for network management, monitoring and maintenance',
        ],
      ),
      taxed(
        'it-telecom',
        '10007587',
        'MON',
        ['اشتراك اتصالات وإنترنت شهري', 'Telecom and internet subscription monthly'],
        ['اشتراك شهري في خدمات الاتصالات والإنترنت', 'Monthly subscription to telecom and internet services'],
      ),
      taxed(
        'it-web-host',
        '10007582',
        'MON',
        ['استضافة مواقع وخوادم سحابية شهرية', 'Web and cloud server hosting monthly'],
        [
          'خدمة استضافة مواقع وخوادم افتراضية وسحابية شهرية',
          'Monthly web, VPS and cloud server hosting service',
        ],
      ),
      taxed(
        'it-domain',
        '10007582',
        'ANN',
        ['حجز وتجديد اسم نطاق سنوي', 'Domain name registration and renewal yearly'],
        ['حجز أو تجديد اسم نطاق (دومين) لمدة سنة', 'Registration or renewal of a domain name for one year'],
      ),
      taxed(
        'it-digitize',
        '10007582',
        'C62',
        ['رقمنة وأرشفة مستندات', 'Document digitization and archiving'],
        ['مسح المستندات ضوئياً وأرشفتها إلكترونياً', 'Scanning and electronic archiving of documents'],
      ),
      taxed(
        'it-support',
        '10007582',
        'HUR',
        ['دعم فني بالساعة', 'Technical support per hour'],
        [
          'ساعة دعم فني للأجهزة والبرامج عن بعد أو بمقر العميل',
          'One hour of hardware and software support, remote or on site',
        ],
      ),
      taxed(
        'it-lic',
        '10006236',
        'EA',
        ['ترخيص استخدام برنامج', 'Software license'],
        ['ترخيص رقمي لاستخدام برنامج حاسب آلي', 'Digital license for the use of a computer program'],
      ),
    ],
  },
  {
    key: 'consulting',
    name_ar: 'الاستشارات والمحاسبة والمحاماة والهندسة',
    name_en: 'Consulting, Accounting, Legal & Engineering',
    isic: codeList('7020 6920 6910 7110 7320'),
    items: [
      taxed(
        'con-mgmt',
        '10007581',
        'C62',
        ['استشارات إدارية', 'Management consulting'],
        [
          'استشارات في إدارة الأعمال والتنظيم والتشغيل',
          'Consulting on business management, organization and operations',
        ],
      ),
      taxed(
        'con-acct',
        '10007578',
        'MON',
        ['مسك دفاتر وحسابات شهري', 'Bookkeeping and accounting monthly'],
        [
          'مسك الدفاتر وإعداد الحسابات والتقارير المالية شهرياً',
          'Monthly bookkeeping, accounts and financial reports',
        ],
      ),
      taxed(
        'con-tax',
        '10007578',
        'C62',
        ['استشارات وإقرارات ضريبية', 'Tax advice and tax returns'],
        ['إعداد الإقرارات الضريبية وتقديم الاستشارات الضريبية', 'Preparation of tax returns and tax advice'],
      ),
      taxed(
        'con-legal',
        '10007583',
        'EA',
        ['أتعاب محاماة واستشارات قانونية', 'Legal fees and legal advice'],
        ['أتعاب قضية أو عقد أو استشارة قانونية', 'Fees for a case, a contract or a legal consultation'],
      ),
      taxed(
        'con-eng',
        '10007580',
        'C62',
        ['استشارات وتصميمات هندسية', 'Engineering consulting and design'],
        [
          'إعداد التصميمات والرسومات الهندسية والإشراف على التنفيذ',
          'Engineering designs, drawings and site supervision',
        ],
      ),
    ],
  },
  {
    key: 'retail_trade',
    name_ar: 'التجارة والتجزئة والتوزيع',
    name_en: 'Trading, Retail & E-Commerce',
    isic: codeList('4610 4620 4690 4711 4719 4791 4799'),
    items: [
      taxed(
        'ret-phone',
        '10001198',
        'EA',
        ['هاتف محمول ذكي', 'Smartphone'],
        ['بيع هاتف محمول ذكي بالقطعة', 'Sale of a smartphone'],
      ),
      taxed(
        'ret-laptop',
        '10001145',
        'EA',
        ['كمبيوتر محمول (لابتوب)', 'Laptop computer'],
        ['بيع جهاز كمبيوتر محمول بالقطعة', 'Sale of a portable computer'],
      ),
      taxed(
        'ret-garment',
        '10001335',
        'EA',
        ['ملابس جاهزة (بنطلون)', 'Ready-made clothes (trousers)'],
        ['بيع ملابس جاهزة - بنطلون أو شورت بالقطعة', 'Sale of ready-made trousers or shorts'],
      ),
      taxed(
        'ret-water',
        '10000232',
        'CT',
        ['كرتونة مياه معدنية معبأة', 'Packaged mineral water carton'],
        ['بيع مياه شرب معبأة بالكرتونة', 'Carton of packaged drinking water'],
      ),
      taxed(
        'ret-ship',
        '10007594',
        'EA',
        ['مصاريف شحن وتوصيل طلب', 'Order shipping and delivery fee'],
        [
          'مصاريف شحن وتوصيل طلب إلى عنوان العميل',
          "Shipping and delivery of an order to the customer's address",
        ],
      ),
    ],
  },
  {
    key: 'restaurants',
    name_ar: 'المطاعم والكافيهات والأغذية',
    name_en: 'Restaurants, Cafes & Catering',
    isic: codeList('5610 5621 5629 5630'),
    items: [
      taxed(
        'fnb-dine',
        '10007596',
        'EA',
        ['وجبة داخل المطعم', 'Dine-in restaurant meal'],
        ['تقديم وجبة للعميل داخل المطعم', 'Meal served inside the restaurant'],
      ),
      taxed(
        'fnb-deliv',
        '10006751',
        'EA',
        ['وجبة جاهزة للاستلام أو التوصيل', 'Takeaway or delivery meal'],
        ['بيع وجبة جاهزة يستلمها العميل أو تصل إلى عنوانه', 'Ready meal for pickup or delivery'],
      ),
      taxed(
        'fnb-drink',
        '10007596',
        'EA',
        ['مشروب ساخن أو بارد', 'Hot or cold drink'],
        ['تقديم مشروب ساخن أو بارد في الكافيه', 'Hot or cold drink served in the cafe'],
      ),
      taxed(
        'fnb-cater',
        '10007596',
        'IE',
        ['بوفيه حفلات ومناسبات للفرد', 'Event catering per person'],
        [
          'تجهيز وتقديم بوفيه للحفلات والمناسبات بسعر الفرد',
          'Catering for parties and events, priced per person',
        ],
      ),
    ],
  },
  {
    key: 'construction',
    name_ar: 'المقاولات والإنشاءات والتشطيبات',
    name_en: 'Construction, Contracting & Finishing',
    isic: codeList('4100 4210 4290 4312 4321 4322 4330 4390'),
    items: [
      tableTaxed(
        'cst-prog',
        '10007584',
        'C62',
        ['مستخلص أعمال مقاولات وإنشاءات', 'Construction works progress certificate'],
        ['تنفيذ أعمال مقاولات وبناء بمستخلص', 'General building construction works'],
      ),
      taxed(
        'cst-fin',
        '10007584',
        'MTK',
        ['أعمال تشطيبات بالمتر المربع', 'Finishing works per square metre'],
        [
          'أعمال محارة ودهانات وأرضيات بالمتر المربع',
          'Plastering, painting and flooring works per square metre',
        ],
      ),
      taxed(
        'cst-elec',
        '10007599',
        'C62',
        ['أعمال تركيبات كهربائية', 'Electrical installation works'],
        ['تأسيس وتركيب الكهرباء ولوحات التوزيع', 'Electrical wiring, fittings and distribution boards'],
      ),
      taxed(
        'cst-hvac',
        '10007599',
        'C62',
        ['أعمال تركيب تكييف وتهوية', 'Air conditioning and ventilation installation'],
        [
          'تركيب أجهزة التكييف ومجاري الهواء والتهوية',
          'Installation of air conditioners, ducts and ventilation',
        ],
      ),
      taxed(
        'cst-maint',
        '10007598',
        'MON',
        ['صيانة مباني شهرية', 'Building maintenance monthly'],
        [
          'عقد شهري لصيانة المباني والمرافق',
          'Monthly contract for the maintenance of buildings and utilities',
        ],
      ),
      taxed(
        'cst-cement',
        '10002526',
        'TNE',
        ['أسمنت بالطن', 'Cement per tonne'],
        ['بيع أسمنت بناء بالطن', 'Sale of building cement by the tonne'],
      ),
    ],
  },
  {
    key: 'real_estate',
    name_ar: 'العقارات والإيجارات وإدارة الأملاك',
    name_en: 'Real Estate, Rentals & Property Management',
    isic: codeList('6810 6820 0442 0444'),
    items: [
      taxed(
        're-office',
        '10007592',
        'MON',
        ['إيجار وحدة إدارية أو تجارية شهري', 'Office or commercial unit rent monthly'],
        ['تأجير مكتب أو محل أو وحدة إدارية شهرياً', 'Monthly lease of an office, shop or administrative unit'],
      ),
      untaxed(
        're-res',
        '10007592',
        'MON',
        ['إيجار وحدة سكنية شهري', 'Residential unit rent monthly'],
        ['تأجير وحدة سكنية شهرياً', 'Monthly residential property lease'],
      ),
      taxed(
        're-mgmt',
        '10007581',
        'MON',
        ['إدارة أملاك وعقارات شهرية', 'Property management monthly'],
        [
          'إدارة العقار وتحصيل الإيجارات ومتابعة الصيانة شهرياً',
          'Monthly property management, rent collection and upkeep',
        ],
      ),
      taxed(
        're-broker',
        '10007581',
        'C62',
        ['عمولة وساطة عقارية', 'Real estate brokerage commission'],
        ['عمولة سمسرة عن بيع أو تأجير عقار', 'Commission on the sale or lease of a property'],
      ),
    ],
  },
  {
    key: 'logistics',
    name_ar: 'النقل والشحن والتخزين واللوجستيات',
    name_en: 'Transport, Freight & Warehousing',
    isic: codeList('4911 4923 5210 5229 5320 7710'),
    items: [
      taxed(
        'log-trip',
        '10007603',
        'C62',
        ['نقل بضائع بالنقلة', 'Goods transport per trip'],
        ['نقل بضائع بسيارة نقل عن النقلة الواحدة', 'Transport of goods by truck, per trip'],
      ),
      taxed(
        'log-wh',
        '10007593',
        'MON',
        ['تخزين بضائع شهري', 'Goods storage monthly'],
        ['تخزين بضائع بالمخازن شهرياً', 'Monthly storage of goods in a warehouse'],
      ),
      taxed(
        'log-parcel',
        '10007594',
        'EA',
        ['شحن وتوصيل طرد', 'Parcel delivery'],
        ['استلام طرد وشحنه وتسليمه للمرسل إليه', 'Pickup, shipping and delivery of a parcel'],
      ),
      taxed(
        'log-car',
        '10008510',
        'DAY',
        ['إيجار سيارة باليوم', 'Car rental per day'],
        ['تأجير سيارة بسائق أو بدون سائق باليوم', 'Daily car rental with or without a driver'],
      ),
    ],
  },
  {
    key: 'medical',
    name_ar: 'الطب والعيادات والمعامل والصيدليات',
    name_en: 'Medical, Clinics, Labs & Pharmacies',
    isic: codeList('8610 8620 8690 7500 4772'),
    items: [
      untaxed(
        'med-visit',
        '10007601',
        'EA',
        ['كشف طبي بالعيادة', 'Clinic medical consultation'],
        ['كشف أو استشارة طبية بالعيادة', 'Medical examination or consultation at the clinic'],
      ),
      untaxed(
        'med-lab',
        '10007601',
        'EA',
        ['تحليل طبي بالمعمل', 'Medical laboratory test'],
        ['إجراء تحليل طبي بالمعمل وإصدار النتيجة', 'Laboratory test with its result report'],
      ),
      untaxed(
        'med-stay',
        '10007601',
        'DAY',
        ['إقامة بالمستشفى باليوم', 'Hospital stay per day'],
        ['إقامة مريض بالمستشفى ورعايته باليوم', 'Inpatient stay and care, per day'],
      ),
      untaxed(
        'med-vet',
        '10007602',
        'EA',
        ['كشف بيطري', 'Veterinary consultation'],
        ['كشف أو علاج بيطري', 'Veterinary examination or treatment'],
      ),
    ],
  },
  {
    key: 'education',
    name_ar: 'التعليم والتدريب والكورسات',
    name_en: 'Education & Training',
    isic: codeList('8510 8521 8530 8549 8550'),
    items: [
      untaxed(
        'edu-course',
        '10007588',
        'IE',
        ['دورة تدريبية للمتدرب', 'Training course per trainee'],
        ['اشتراك متدرب واحد في دورة تدريبية', 'Enrolment of one trainee in a training course'],
      ),
      untaxed(
        'edu-hour',
        '10007588',
        'HUR',
        ['حصة تعليمية بالساعة', 'Lesson per hour'],
        ['ساعة تدريس أو شرح', 'One hour of teaching or tutoring'],
      ),
      untaxed(
        'edu-term',
        '10007588',
        'C62',
        ['مصروفات دراسية للفصل الدراسي', 'Tuition fees per term'],
        ['مصروفات طالب عن فصل دراسي واحد', 'Tuition of one student for one term'],
      ),
    ],
  },
  {
    key: 'marketing',
    name_ar: 'الدعاية والإعلان والتسويق الرقمي',
    name_en: 'Advertising, Media & Digital Marketing',
    isic: codeList('7310 7320 7410 5911'),
    items: [
      taxed(
        'mkt-mgmt',
        '10007579',
        'MON',
        ['إدارة صفحات التواصل الاجتماعي شهرياً', 'Social media management monthly'],
        [
          'إدارة صفحات التواصل الاجتماعي والحملات الإعلانية شهرياً',
          'Monthly management of social media pages and ad campaigns',
        ],
      ),
      taxed(
        'mkt-video',
        '10007586',
        'C62',
        ['تصوير ومونتاج فيديو إعلاني', 'Advertising video production'],
        ['تصوير وإخراج ومونتاج فيديو إعلاني', 'Filming, directing and editing of an advertising video'],
      ),
      taxed(
        'mkt-design',
        '10007579',
        'C62',
        ['تصميم هوية ومطبوعات دعائية', 'Brand identity and advertising design'],
        [
          'تصميم شعار وهوية بصرية ومطبوعات دعائية',
          'Design of logos, brand identity and advertising materials',
        ],
      ),
    ],
  },
  {
    key: 'tourism',
    name_ar: 'السياحة والفنادق والضيافة',
    name_en: 'Tourism, Travel & Hotels',
    isic: codeList('7911 7912 7990 5510'),
    items: [
      taxed(
        'trv-pkg',
        '10007605',
        'IE',
        ['برنامج سياحي للفرد', 'Tour package per person'],
        [
          'برنامج رحلة شامل الانتقالات والإقامة بسعر الفرد',
          'Trip with transport and accommodation, priced per person',
        ],
      ),
      taxed(
        'trv-room',
        '10007597',
        'DAY',
        ['إقامة فندقية بالليلة', 'Hotel room per night'],
        ['إقامة في غرفة فندقية لليلة واحدة', 'Stay in a hotel room for one night'],
      ),
      taxed(
        'trv-fee',
        '10007605',
        'EA',
        ['رسوم خدمة حجز طيران أو فنادق', 'Flight or hotel booking service fee'],
        ['رسوم خدمة مكتب السياحة عن الحجز', 'Travel agency service fee for a booking'],
      ),
    ],
  },
  {
    key: 'general_services',
    name_ar: 'خدمات عامة (نظافة، صيانة، طاقة، تجميل)',
    name_en: 'General Services (Cleaning, Repair, Beauty)',
    isic: codeList('8121 8129 9511 9521 9602 3510'),
    items: [
      taxed(
        'gen-clean',
        '10007585',
        'MON',
        ['خدمات نظافة شهرية', 'Cleaning services monthly'],
        ['عقد شهري لنظافة المباني والمكاتب', 'Monthly cleaning contract for buildings and offices'],
      ),
      taxed(
        'gen-repair',
        '10007598',
        'C62',
        ['إصلاح وصيانة أجهزة', 'Equipment and appliance repair'],
        [
          'إصلاح وصيانة الأجهزة الكهربائية والإلكترونية',
          'Repair and maintenance of electrical and electronic devices',
        ],
      ),
      taxed(
        'gen-beauty',
        '10007600',
        'EA',
        ['خدمة تجميل وعناية شخصية', 'Beauty and personal care service'],
        ['قص وتصفيف شعر أو خدمة تجميل وعناية بالبشرة', 'Haircut, hairstyling, beauty or skin care service'],
      ),
    ],
  },
];
