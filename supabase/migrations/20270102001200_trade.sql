-- What a finance company buys, sells, keeps and pays. People write contacts, items and settings; documents,
-- payments and stock are written by the functions below the tables, which number them, work out their
-- totals and post them in one go.

-- ---------------------------------------------------------------- what all of these tables share

create table app.finance_record (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  created_by uuid default auth.uid(),
  created_at timestamptz not null default clock_timestamp(),
  updated_at timestamptz not null default now()
);

-- The head of a document that has lines.
create table app.document_head (
  like app.finance_record including all,
  contact_id uuid,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  -- Units of the document's currency per unit of the company's. None where both are the same.
  exchange_rate numeric check (exchange_rate > 0),
  -- The sum of the lines' amounts, from which their discounts are already taken off.
  subtotal numeric not null default 0,
  discount_total numeric not null default 0,
  tax_total numeric not null default 0,
  total numeric not null default 0,
  notes text,
  terms text
);

-- A line of any document. Its amount is without tax.
create table app.document_line (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  position integer not null default 0,
  item_id uuid,
  description text,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  discount_percent numeric not null default 0 check (discount_percent between 0 and 100),
  discount_amount numeric not null default 0,
  amount numeric not null default 0,
  tax_rate_id uuid,
  tax_amount numeric not null default 0,
  account_id uuid,
  project_id uuid
);

-- Ties columns of a table to the records of the same company that they name. The keys are checked when the
-- transaction ends, so that a company can go with all it has.
create function app.link_finance(p_table regclass, p_links jsonb) returns void language plpgsql set search_path = '' as $$
declare v record;
begin
  for v in select key, value from jsonb_each_text(p_links) loop
    execute format('alter table %s add constraint %I foreign key (%I, company_id)
      references public.%I (id, company_id) deferrable initially deferred',
      p_table, (select relname from pg_class where oid = p_table) || '_' || v.key || '_fkey', v.key, v.value);
    continue when exists (
      select from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = i.indkey[0]
      where i.indrelid = p_table and a.attname = v.key);
    execute format('create index on %s (%I) where %2$I is not null', p_table, v.key);
  end loop;
end $$;

-- Makes a table one of a company's: app.tie_finance('public.ledgra_bills', '{"contact_id": "ledgra_contacts"}').
create function app.tie_finance(p_table regclass, p_links jsonb default '{}') returns void
language plpgsql set search_path = '' as $$
declare v_name constant text := (select relname from pg_class where oid = p_table);
begin
  execute format('alter table %s add unique (id, company_id),
    add constraint %I foreign key (company_id) references public.ledgra_companies (id) on delete cascade',
    p_table, v_name || '_company_id_fkey');
  if exists (select from pg_attribute where attrelid = p_table and attname = 'created_by') then
    execute format('alter table %s add constraint %I foreign key (created_by) references auth.users (id) on delete set null',
      p_table, v_name || '_created_by_fkey');
  end if;
  if exists (select from pg_attribute where attrelid = p_table and attname = 'updated_at') then
    perform app.touches(p_table);
    execute format('create index on %s (company_id, created_at desc, id)', p_table);
  end if;
  perform app.link_finance(p_table, p_links);
end $$;

-- The same for lines, which go with the record they belong to.
create function app.tie_finance_lines(p_table regclass, p_column text, p_parent text, p_links jsonb default '{}') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.tie_finance(p_table, p_links);
  execute format('alter table %s add constraint %I foreign key (%I, company_id) references public.%I (id, company_id) on delete cascade',
    p_table, (select relname from pg_class where oid = p_table) || '_' || p_column || '_fkey', p_column, p_parent);
  execute format('create index on %s (%I)', p_table, p_column);
end $$;

create function app.guard_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_steps constant jsonb := tg_argv[0];
begin
  if not v_steps ? new.status then
    raise exception 'There is no status "%".', new.status using errcode = '23514';
  elsif tg_op = 'UPDATE' and new.status <> old.status and not v_steps -> old.status ? new.status then
    raise exception 'This is %, so it can''t become %.', replace(old.status, '_', ' '), replace(new.status, '_', ' ')
      using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;

-- The statuses of a table and the steps from each to the next, whoever takes them.
create function app.allow_steps(p_table regclass, p_steps jsonb) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger guard_status before insert or update of status on %s
    for each row execute function app.guard_status(%L)', p_table, p_steps);
end $$;

-- ---------------------------------------------------------------- contacts, salespeople, projects

create table public.ledgra_contacts (
  like app.finance_record including all,
  contact_type text not null default 'customer' check (contact_type in ('customer', 'vendor', 'both')),
  name text not null check (trim(name) <> '' and length(trim(name)) <= 120),
  display_name text,
  display_name_secondary text,
  customer_type text,
  salutation text,
  first_name text,
  last_name text,
  company_name text,
  email text,
  phone text,
  work_phone text,
  work_phone_code text,
  mobile_phone text,
  mobile_phone_code text,
  customer_language text,
  tax_id text,
  tax_treatment text,
  place_of_supply text,
  currency text check (currency ~ '^[A-Z]{3}$'),
  opening_balance numeric not null default 0,
  payment_terms integer check (payment_terms between 0 and 365),
  enable_portal boolean not null default false,
  remarks text,
  notes text,
  billing_address jsonb check (jsonb_typeof(billing_address) = 'object'),
  shipping_address jsonb check (jsonb_typeof(shipping_address) = 'object'),
  parent_contact_id uuid check (parent_contact_id <> id),
  billing_rollup_to_parent boolean not null default false,
  credit_limit numeric check (credit_limit >= 0),
  credit_limit_currency text,
  credit_limit_enforced boolean not null default false,
  credit_limit_policy text,
  credit_hold boolean not null default false,
  credit_hold_reason text,
  default_account_id uuid,
  tags text[],
  custom_fields jsonb not null default '{}' check (jsonb_typeof(custom_fields) = 'object'),
  -- Where a supplier is paid.
  bank_account_number text,
  bank_routing_number text,
  bank_iban text,
  bank_bic text,
  is_active boolean not null default true,
  -- What open invoices owe us less what we owe on open bills, in the company's currency. Kept by these.
  outstanding_balance numeric not null default 0
);
select app.tie_finance('public.ledgra_contacts', '{"parent_contact_id": "ledgra_contacts", "default_account_id": "ledgra_accounts"}');
create index on public.ledgra_contacts (company_id, lower(name), id);

create table public.ledgra_commission_plans (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  -- Percent of what an invoice is worth without tax.
  rate numeric not null default 0 check (rate between 0 and 100),
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_commission_plans');

create table public.ledgra_salespersons (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  email text,
  commission_plan_id uuid,
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_salespersons', '{"commission_plan_id": "ledgra_commission_plans"}');

create table public.ledgra_projects (
  like app.finance_record including all,
  name text not null check (length(trim(name)) between 1 and 200),
  description text,
  contact_id uuid,
  status text not null default 'active',
  budget numeric check (budget >= 0),
  start_date date,
  end_date date check (end_date >= start_date),
  is_billable boolean not null default true,
  default_rate numeric check (default_rate >= 0),
  budget_alert_threshold numeric not null default 80 check (budget_alert_threshold between 0 and 100),
  budget_alert_enabled boolean not null default true,
  retainer_amount numeric
);
select app.tie_finance('public.ledgra_projects', '{"contact_id": "ledgra_contacts"}');

-- ---------------------------------------------------------------- items and warehouses

create table public.ledgra_items (
  like app.finance_record including all,
  name text not null check (trim(name) <> '' and length(trim(name)) <= 200),
  sku text check (length(sku) <= 64),
  description text,
  purchase_description text,
  usage_unit text,
  item_type text not null default 'product' check (item_type in ('product', 'service', 'non_inventory')),
  costing_method text not null default 'moving_average' check (costing_method in ('moving_average')),
  unit_price numeric not null default 0 check (unit_price >= 0),
  -- For tracked items the average of all warehouses, kept by the movements.
  cost_price numeric not null default 0 check (cost_price >= 0),
  track_inventory boolean not null default false check (not track_inventory or item_type = 'product'),
  quantity_on_hand numeric not null default 0,
  reorder_point numeric,
  income_account_id uuid,
  expense_account_id uuid,
  inventory_account_id uuid,
  cogs_account_id uuid,
  tax_rate_id uuid,
  purchase_tax_rate_id uuid,
  preferred_vendor_id uuid,
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_items', '{"income_account_id": "ledgra_accounts", "expense_account_id": "ledgra_accounts",
  "inventory_account_id": "ledgra_accounts", "cogs_account_id": "ledgra_accounts", "tax_rate_id": "ledgra_tax_rates",
  "purchase_tax_rate_id": "ledgra_tax_rates", "preferred_vendor_id": "ledgra_contacts"}');
create index on public.ledgra_items (company_id, lower(name), id);

create table public.ledgra_warehouses (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  code text,
  address jsonb check (jsonb_typeof(address) = 'object'),
  is_default boolean not null default false,
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_warehouses');
create unique index one_default_warehouse on public.ledgra_warehouses (company_id) where is_default;

-- ---------------------------------------------------------------- bank accounts

create table public.ledgra_bank_accounts (
  like app.finance_record including all,
  account_name text not null check (trim(account_name) <> ''),
  account_id uuid not null,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  account_number_masked text,
  account_number text,
  balance numeric not null default 0,
  institution_name text,
  -- Asked for by the files with which a bank is told whom to pay.
  routing_number text,
  iban text,
  bic text,
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_bank_accounts', '{"account_id": "ledgra_accounts"}');

create table public.ledgra_bank_transactions (
  like app.finance_record including all,
  bank_account_id uuid not null,
  date date not null,
  description text not null default '',
  amount numeric not null check (amount >= 0),
  txn_type text not null check (txn_type in ('credit', 'debit')),
  reference text,
  category text,
  status text not null default 'uncategorized'
    check (status in ('uncategorized', 'ai_suggested', 'categorized', 'posted', 'excluded', 'reconciled')),
  contra_account_id uuid,
  contact_id uuid,
  tax_rate_id uuid,
  classification_notes text,
  classification_source text,
  categorized_at timestamptz,
  categorized_by uuid references auth.users (id) on delete set null,
  journal_entry_id uuid,
  is_reconciled boolean not null default false,
  transfer_id uuid,
  feed_imported boolean not null default false,
  reconciliation_report_id uuid
);
select app.tie_finance('public.ledgra_bank_transactions', '{"bank_account_id": "ledgra_bank_accounts",
  "contra_account_id": "ledgra_accounts", "contact_id": "ledgra_contacts", "tax_rate_id": "ledgra_tax_rates",
  "journal_entry_id": "ledgra_journal_entries"}');
create index on public.ledgra_bank_transactions (bank_account_id, date desc, id);
create index on public.ledgra_bank_transactions (transfer_id) where transfer_id is not null;

-- ---------------------------------------------------------------- invoices and what leads to them

create table public.ledgra_invoice_templates (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  template_data jsonb not null default '{}' check (jsonb_typeof(template_data) = 'object')
);
select app.tie_finance('public.ledgra_invoice_templates');

create table public.ledgra_invoices (
  like app.document_head including all,
  invoice_number text not null,
  status text not null default 'draft',
  issue_date date not null,
  due_date date not null,
  amount_paid numeric not null default 0,
  amount_due numeric generated always as
    (case when status in ('void', 'cancelled') then 0 else greatest(total - amount_paid, 0) end) stored,
  salesperson_id uuid,
  journal_entry_id uuid,
  sent_at timestamptz,
  paid_at timestamptz,
  template_id uuid,
  footer text,
  unique (company_id, invoice_number),
  constraint due_after_issue check (due_date >= issue_date)
);
select app.tie_finance('public.ledgra_invoices', '{"contact_id": "ledgra_contacts", "salesperson_id": "ledgra_salespersons",
  "journal_entry_id": "ledgra_journal_entries", "template_id": "ledgra_invoice_templates"}');
create index on public.ledgra_invoices (company_id, issue_date);
create index on public.ledgra_invoices (company_id, due_date) where amount_due > 0;
select app.allow_steps('public.ledgra_invoices', '{
  "draft": ["sent", "partial", "paid", "cancelled"], "sent": ["viewed", "partial", "paid", "void"],
  "viewed": ["sent", "partial", "paid", "void"], "partial": ["sent", "paid", "void"], "paid": ["partial", "sent", "void"],
  "cancelled": ["draft"], "void": []}');
select app.number_documents('invoice', 'public.ledgra_invoices', 'invoice_number');

create table public.ledgra_invoice_lines (like app.document_line including all, invoice_id uuid not null);
select app.tie_finance_lines('public.ledgra_invoice_lines', 'invoice_id', 'ledgra_invoices', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects"}');

create table public.ledgra_invoice_payments (
  like app.finance_record including all,
  invoice_id uuid not null,
  amount numeric not null check (amount > 0),
  payment_date date not null,
  payment_method text,
  reference text,
  notes text,
  -- The ledger account that the money went to.
  account_id uuid,
  exchange_rate numeric check (exchange_rate > 0),
  journal_entry_id uuid
);
select app.tie_finance_lines('public.ledgra_invoice_payments', 'invoice_id', 'ledgra_invoices',
  '{"account_id": "ledgra_accounts", "journal_entry_id": "ledgra_journal_entries"}');
create index on public.ledgra_invoice_payments (company_id, payment_date desc, id);

create table public.ledgra_commission_entries (
  like app.finance_record including all,
  salesperson_id uuid not null,
  commission_plan_id uuid,
  invoice_id uuid,
  base_amount numeric not null default 0,
  commission_amount numeric not null default 0,
  status text not null default 'pending' check (status in ('pending', 'approved', 'paid')),
  period_start date not null,
  unique (invoice_id, salesperson_id)
);
select app.tie_finance('public.ledgra_commission_entries', '{"salesperson_id": "ledgra_salespersons",
  "commission_plan_id": "ledgra_commission_plans", "invoice_id": "ledgra_invoices"}');

-- What is made again and again: invoices, and bills.
create table public.ledgra_recurring_schedules (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  contact_id uuid,
  source_type text not null default 'invoice' check (source_type in ('invoice', 'bill')),
  source_id uuid not null default gen_random_uuid(),
  frequency text not null,
  interval_count integer not null default 1 check (interval_count >= 1),
  next_date date not null,
  end_date date,
  end_after_count integer check (end_after_count >= 1),
  made_count integer not null default 0,
  status text not null default 'active',
  is_active boolean generated always as (status = 'active') stored,
  auto_send boolean not null default false,
  notes text,
  template_data jsonb not null default '{}' check (jsonb_typeof(template_data) = 'object'),
  last_error text
);
select app.tie_finance('public.ledgra_recurring_schedules', '{"contact_id": "ledgra_contacts"}');
create index on public.ledgra_recurring_schedules (next_date) where status = 'active';

create table public.ledgra_payment_reminder_settings (
  like app.finance_record including all,
  enabled boolean not null default false,
  reminder_days_overdue integer[] not null default '{3,7,14,30}',
  before_due_days integer[] not null default '{}',
  custom_message text,
  unique (company_id)
);
select app.tie_finance('public.ledgra_payment_reminder_settings');

create table public.ledgra_estimates (
  like app.document_head including all,
  estimate_number text not null,
  status text not null default 'draft',
  issue_date date not null,
  expiry_date date not null,
  salesperson_id uuid,
  converted_invoice_id uuid,
  converted_sales_order_id uuid,
  unique (company_id, estimate_number),
  constraint expiry_after_issue check (expiry_date >= issue_date)
);
select app.allow_steps('public.ledgra_estimates', '{"draft": ["sent", "accepted"], "sent": ["accepted", "declined", "expired", "converted"],
  "accepted": ["converted", "expired"], "declined": ["sent"], "expired": ["sent"], "converted": []}');
select app.number_documents('estimate', 'public.ledgra_estimates', 'estimate_number');

create table public.ledgra_estimate_lines (like app.document_line including all, estimate_id uuid not null);

create table public.ledgra_sales_orders (
  like app.document_head including all,
  order_number text not null,
  reference text,
  status text not null default 'draft',
  issue_date date not null,
  converted_invoice_id uuid,
  source_estimate_id uuid,
  salesperson_id uuid,
  unique (company_id, order_number)
);
select app.tie_finance('public.ledgra_sales_orders', '{"contact_id": "ledgra_contacts", "converted_invoice_id": "ledgra_invoices",
  "salesperson_id": "ledgra_salespersons"}');
select app.allow_steps('public.ledgra_sales_orders', '{
  "draft": ["open", "confirmed", "partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "open": ["confirmed", "partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "confirmed": ["partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "partial": ["confirmed", "partially_shipped", "shipped", "closed"],
  "partially_shipped": ["confirmed", "partial", "shipped", "closed"],
  "shipped": ["partially_shipped", "closed"], "closed": [], "cancelled": ["draft"]}');
select app.number_documents('sales_order', 'public.ledgra_sales_orders', 'order_number');

select app.tie_finance('public.ledgra_estimates', '{"contact_id": "ledgra_contacts", "salesperson_id": "ledgra_salespersons",
  "converted_invoice_id": "ledgra_invoices", "converted_sales_order_id": "ledgra_sales_orders"}');
select app.tie_finance_lines('public.ledgra_estimate_lines', 'estimate_id', 'ledgra_estimates', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects"}');
select app.link_finance('public.ledgra_sales_orders', '{"source_estimate_id": "ledgra_estimates"}');

create table public.ledgra_sales_order_lines (
  like app.document_line including all,
  order_id uuid not null,
  shipped_quantity numeric not null default 0 check (shipped_quantity >= 0),
  backorder_quantity numeric not null default 0 check (backorder_quantity >= 0),
  is_backorder boolean not null default false,
  backorder_status text not null default 'open' check (backorder_status in ('open', 'released', 'cancelled')),
  backorder_released_at timestamptz,
  promise_date date,
  backorder_notes text,
  fulfillment_method text not null default 'stock' check (fulfillment_method in ('stock', 'dropship')),
  linked_drop_shipment_id uuid
);
alter table public.ledgra_sales_order_lines rename discount_percent to discount_pct;
select app.tie_finance_lines('public.ledgra_sales_order_lines', 'order_id', 'ledgra_sales_orders', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects"}');
create index on public.ledgra_sales_order_lines (company_id, promise_date) where backorder_quantity > 0;

-- ---------------------------------------------------------------- sending goods, and taking them back

create table public.ledgra_delivery_notes (
  like app.finance_record including all,
  note_number text not null,
  status text not null default 'draft',
  sales_order_id uuid,
  contact_id uuid,
  invoice_id uuid,
  -- The warehouse that its lines leave from where they name none.
  warehouse_id uuid,
  notes text,
  carrier text,
  tracking_number text,
  ship_date date,
  delivered_date date,
  journal_entry_id uuid,
  unique (company_id, note_number)
);
select app.tie_finance('public.ledgra_delivery_notes', '{"sales_order_id": "ledgra_sales_orders", "contact_id": "ledgra_contacts",
  "invoice_id": "ledgra_invoices", "warehouse_id": "ledgra_warehouses", "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_delivery_notes', '{"draft": ["packed", "cancelled"], "packed": ["draft", "shipped", "cancelled"],
  "shipped": ["delivered"], "delivered": [], "cancelled": []}');
select app.number_documents('delivery_note', 'public.ledgra_delivery_notes', 'note_number');

create table public.ledgra_delivery_note_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  delivery_note_id uuid not null,
  position integer not null default 0,
  item_id uuid,
  description text,
  quantity numeric not null default 1 check (quantity >= 0),
  warehouse_id uuid,
  sales_order_line_id uuid
);
select app.tie_finance_lines('public.ledgra_delivery_note_lines', 'delivery_note_id', 'ledgra_delivery_notes', '{"item_id": "ledgra_items",
  "warehouse_id": "ledgra_warehouses", "sales_order_line_id": "ledgra_sales_order_lines"}');

create table public.ledgra_packages (
  like app.finance_record including all,
  package_number text not null,
  sales_order_id uuid,
  contact_id uuid,
  invoice_id uuid,
  delivery_note_id uuid,
  weight numeric check (weight >= 0),
  weight_unit text not null default 'kg',
  notes text,
  status text not null default 'packed',
  items_count numeric not null default 0,
  package_date date not null,
  unique (company_id, package_number)
);
select app.tie_finance('public.ledgra_packages', '{"sales_order_id": "ledgra_sales_orders", "contact_id": "ledgra_contacts",
  "invoice_id": "ledgra_invoices", "delivery_note_id": "ledgra_delivery_notes"}');
select app.allow_steps('public.ledgra_packages', '{"packed": ["shipped", "cancelled"], "shipped": ["delivered"], "delivered": [], "cancelled": []}');
select app.number_documents('package', 'public.ledgra_packages', 'package_number');

create table public.ledgra_package_items (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  package_id uuid not null,
  sales_order_line_id uuid,
  item_id uuid,
  description text,
  quantity numeric not null check (quantity > 0),
  position integer not null default 0
);
select app.tie_finance_lines('public.ledgra_package_items', 'package_id', 'ledgra_packages',
  '{"sales_order_line_id": "ledgra_sales_order_lines", "item_id": "ledgra_items"}');

create table public.ledgra_shipments (
  like app.finance_record including all,
  package_id uuid,
  carrier text,
  carrier_account_id text,
  service_level text,
  tracking_number text,
  tracking_url text,
  cost numeric check (cost >= 0),
  currency text check (currency ~ '^[A-Z]{3}$'),
  status text not null default 'label_purchased',
  last_status_at timestamptz
);
select app.tie_finance('public.ledgra_shipments', '{"package_id": "ledgra_packages"}');

create table public.ledgra_shipment_events (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  shipment_id uuid not null,
  status text not null,
  message text,
  location text,
  occurred_at timestamptz not null default now(),
  source text not null default 'manual'
);
select app.tie_finance_lines('public.ledgra_shipment_events', 'shipment_id', 'ledgra_shipments');

create table public.ledgra_credit_notes (
  like app.document_head including all,
  credit_number text not null,
  invoice_id uuid,
  status text not null default 'open',
  issue_date date not null default (now() at time zone 'utc')::date,
  amount_applied numeric not null default 0 check (amount_applied >= 0),
  amount_refunded numeric not null default 0 check (amount_refunded >= 0),
  amount_remaining numeric generated always as
    (case when status = 'void' then 0 else greatest(total - amount_applied - amount_refunded, 0) end) stored,
  reason text,
  journal_entry_id uuid,
  unique (company_id, credit_number)
);
select app.tie_finance('public.ledgra_credit_notes', '{"contact_id": "ledgra_contacts", "invoice_id": "ledgra_invoices",
  "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_credit_notes', '{"draft": ["open", "void"], "open": ["closed", "void"], "closed": ["open"], "void": []}');
select app.number_documents('credit_note', 'public.ledgra_credit_notes', 'credit_number');

create table public.ledgra_credit_note_lines (like app.document_line including all, credit_note_id uuid not null);
select app.tie_finance_lines('public.ledgra_credit_note_lines', 'credit_note_id', 'ledgra_credit_notes', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects"}');

create table public.ledgra_sales_returns (
  like app.finance_record including all,
  rma_number text not null,
  contact_id uuid,
  original_invoice_id uuid,
  reason text,
  refund_method text not null default 'credit_note',
  refund_amount numeric not null default 0,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  status text not null default 'draft',
  return_date date not null default (now() at time zone 'utc')::date,
  received_at timestamptz,
  refund_credit_note_id uuid,
  -- Where the goods go back to.
  warehouse_id uuid,
  journal_entry_id uuid,
  unique (company_id, rma_number)
);
select app.tie_finance('public.ledgra_sales_returns', '{"contact_id": "ledgra_contacts", "original_invoice_id": "ledgra_invoices",
  "refund_credit_note_id": "ledgra_credit_notes", "warehouse_id": "ledgra_warehouses", "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_sales_returns', '{"draft": ["received", "cancelled"], "received": ["refunded"], "refunded": [], "cancelled": []}');
select app.number_documents('sales_return', 'public.ledgra_sales_returns', 'rma_number');

create table public.ledgra_sales_return_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  return_id uuid not null,
  original_invoice_line_id uuid,
  item_id uuid,
  description text,
  quantity numeric not null check (quantity > 0),
  unit_price numeric not null default 0 check (unit_price >= 0),
  amount numeric not null default 0,
  tax_amount numeric not null default 0,
  restock boolean not null default true,
  condition text not null default 'new',
  position integer not null default 0
);
select app.tie_finance_lines('public.ledgra_sales_return_lines', 'return_id', 'ledgra_sales_returns',
  '{"original_invoice_line_id": "ledgra_invoice_lines", "item_id": "ledgra_items"}');

create table public.ledgra_retainers (
  like app.finance_record including all,
  retainer_number text not null,
  contact_id uuid,
  status text not null default 'draft',
  issue_date date not null default (now() at time zone 'utc')::date,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  amount numeric not null check (amount > 0),
  amount_applied numeric not null default 0 check (amount_applied >= 0),
  amount_refunded numeric not null default 0 check (amount_refunded >= 0),
  amount_remaining numeric generated always as
    (case when status = 'void' then 0 else greatest(amount - amount_applied - amount_refunded, 0) end) stored,
  description text,
  -- The ledger account that the money went to.
  account_id uuid,
  journal_entry_id uuid,
  unique (company_id, retainer_number)
);
select app.tie_finance('public.ledgra_retainers', '{"contact_id": "ledgra_contacts", "account_id": "ledgra_accounts",
  "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_retainers', '{"draft": ["open", "void"], "open": ["closed", "void"], "closed": ["open"], "void": []}');
select app.number_documents('retainer', 'public.ledgra_retainers', 'retainer_number');

create table public.ledgra_customer_statements (
  like app.finance_record including all,
  contact_id uuid not null,
  statement_number text,
  period_start date not null,
  period_end date not null check (period_end >= period_start),
  currency text check (currency ~ '^[A-Z]{3}$'),
  balance_forward numeric not null default 0,
  total_invoiced numeric not null default 0,
  total_paid numeric not null default 0,
  closing_balance numeric not null default 0,
  aging jsonb check (jsonb_typeof(aging) = 'object'),
  status text not null default 'draft' check (status in ('draft', 'issued', 'sent', 'acknowledged', 'viewed', 'void')),
  message text
);
select app.tie_finance('public.ledgra_customer_statements', '{"contact_id": "ledgra_contacts"}');

-- ---------------------------------------------------------------- buying

create table public.ledgra_purchase_orders (
  like app.document_head including all,
  po_number text not null check (length(po_number) <= 64),
  reference text,
  status text not null default 'draft',
  order_date date not null,
  expected_date date,
  approval_status text not null default 'not_required',
  linked_bill_id uuid,
  unique (company_id, po_number),
  constraint expected_after_order check (expected_date >= order_date)
);
select app.tie_finance('public.ledgra_purchase_orders', '{"contact_id": "ledgra_contacts"}');
select app.allow_steps('public.ledgra_purchase_orders', '{"draft": ["sent", "approved", "partial", "received", "cancelled"],
  "sent": ["approved", "partial", "received", "cancelled"], "approved": ["sent", "partial", "received", "cancelled"],
  "partial": ["sent", "received"], "received": ["sent", "partial"], "cancelled": ["draft"]}');
select app.number_documents('purchase_order', 'public.ledgra_purchase_orders', 'po_number');

create table public.ledgra_bills (
  like app.document_head including all,
  bill_number text not null check (length(bill_number) <= 64),
  status text not null default 'draft',
  issue_date date not null,
  due_date date not null,
  amount_paid numeric not null default 0,
  amount_due numeric generated always as (case when status = 'void' then 0 else greatest(total - amount_paid, 0) end) stored,
  purchase_order_id uuid,
  journal_entry_id uuid,
  constraint due_after_issue check (due_date >= issue_date)
);
select app.tie_finance('public.ledgra_bills', '{"contact_id": "ledgra_contacts", "purchase_order_id": "ledgra_purchase_orders",
  "journal_entry_id": "ledgra_journal_entries"}');
-- Two suppliers may use the same number.
create unique index one_bill_per_number on public.ledgra_bills (company_id, contact_id, bill_number) where status <> 'void';
create index on public.ledgra_bills (company_id, bill_number);
create index on public.ledgra_bills (company_id, issue_date);
create index on public.ledgra_bills (company_id, due_date) where amount_due > 0;
select app.allow_steps('public.ledgra_bills', '{"draft": ["awaiting_payment", "partial", "paid", "void"],
  "awaiting_payment": ["partial", "paid", "void"], "partial": ["awaiting_payment", "paid", "void"],
  "paid": ["awaiting_payment", "partial", "void"], "void": []}');
select app.number_documents('bill', 'public.ledgra_bills', 'bill_number');
select app.link_finance('public.ledgra_purchase_orders', '{"linked_bill_id": "ledgra_bills"}');

create table public.ledgra_purchase_order_lines (
  like app.document_line including all,
  po_id uuid not null,
  quantity_received numeric not null default 0 check (quantity_received >= 0)
);
select app.tie_finance_lines('public.ledgra_purchase_order_lines', 'po_id', 'ledgra_purchase_orders', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects"}');

create table public.ledgra_goods_receipts (
  like app.finance_record including all,
  po_id uuid not null,
  grn_number text not null,
  status text not null default 'draft',
  receipt_date date not null,
  posted_at timestamptz,
  warehouse_id uuid,
  reference text,
  notes text,
  -- Of the order's currency on the day of receipt.
  exchange_rate numeric check (exchange_rate > 0),
  journal_entry_id uuid,
  unique (company_id, grn_number)
);
select app.tie_finance('public.ledgra_goods_receipts', '{"po_id": "ledgra_purchase_orders", "warehouse_id": "ledgra_warehouses",
  "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_goods_receipts', '{"draft": ["posted", "cancelled"], "posted": ["cancelled"], "cancelled": []}');
select app.number_documents('goods_receipt', 'public.ledgra_goods_receipts', 'grn_number');

create table public.ledgra_goods_receipt_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  grn_id uuid not null,
  po_line_id uuid,
  item_id uuid,
  warehouse_id uuid,
  description text,
  ordered_quantity numeric not null default 0,
  received_quantity numeric not null default 0 check (received_quantity >= 0),
  unit_cost numeric check (unit_cost >= 0),
  notes text,
  position integer not null default 0,
  created_at timestamptz not null default clock_timestamp()
);
select app.tie_finance_lines('public.ledgra_goods_receipt_lines', 'grn_id', 'ledgra_goods_receipts',
  '{"po_line_id": "ledgra_purchase_order_lines", "item_id": "ledgra_items", "warehouse_id": "ledgra_warehouses"}');

create table public.ledgra_bill_lines (
  like app.document_line including all,
  bill_id uuid not null,
  po_line_id uuid,
  goods_receipt_line_id uuid,
  -- What its goods were received for, once the bill is posted. In the company's currency.
  received_cost numeric
);
select app.tie_finance_lines('public.ledgra_bill_lines', 'bill_id', 'ledgra_bills', '{"item_id": "ledgra_items",
  "tax_rate_id": "ledgra_tax_rates", "account_id": "ledgra_accounts", "project_id": "ledgra_projects",
  "po_line_id": "ledgra_purchase_order_lines", "goods_receipt_line_id": "ledgra_goods_receipt_lines"}');

create table public.ledgra_vendor_credits (
  like app.finance_record including all,
  contact_id uuid,
  credit_number text not null,
  issue_date date not null default (now() at time zone 'utc')::date,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  amount numeric not null check (amount > 0),
  amount_applied numeric not null default 0 check (amount_applied >= 0),
  amount_remaining numeric generated always as (case when status = 'void' then 0 else greatest(amount - amount_applied, 0) end) stored,
  status text not null default 'open',
  reason text,
  notes text,
  journal_entry_id uuid,
  unique (company_id, credit_number)
);
select app.tie_finance('public.ledgra_vendor_credits', '{"contact_id": "ledgra_contacts", "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_vendor_credits', '{"draft": ["open", "void"], "open": ["closed", "void"],
  "closed": ["open"], "void": []}');
select app.number_documents('vendor_credit', 'public.ledgra_vendor_credits', 'credit_number');

create table public.ledgra_payment_runs (
  like app.finance_record including all,
  run_number text,
  status text not null default 'draft',
  payment_date date not null,
  payment_method text not null default 'bank_transfer',
  bank_account_id uuid,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  total_amount numeric not null default 0,
  line_count integer not null default 0,
  exported_at timestamptz,
  processed_at timestamptz,
  journal_entry_id uuid,
  unique (company_id, run_number)
);
select app.tie_finance('public.ledgra_payment_runs', '{"bank_account_id": "ledgra_bank_accounts", "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_payment_runs', '{"draft": ["processed", "cancelled"], "processed": ["void"], "cancelled": [], "void": []}');
select app.number_documents('payment_run', 'public.ledgra_payment_runs', 'run_number');

create table public.ledgra_payment_run_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  run_id uuid not null,
  bill_id uuid not null,
  vendor_id uuid,
  amount numeric not null check (amount > 0),
  position integer not null default 0,
  unique (run_id, bill_id)
);
select app.tie_finance_lines('public.ledgra_payment_run_lines', 'run_id', 'ledgra_payment_runs',
  '{"bill_id": "ledgra_bills", "vendor_id": "ledgra_contacts"}');

create table public.ledgra_bill_payments (
  like app.finance_record including all,
  bill_id uuid not null,
  amount numeric not null check (amount > 0),
  payment_date date not null,
  payment_method text,
  reference text,
  notes text,
  account_id uuid,
  payment_run_id uuid,
  exchange_rate numeric check (exchange_rate > 0),
  journal_entry_id uuid
);
select app.tie_finance_lines('public.ledgra_bill_payments', 'bill_id', 'ledgra_bills',
  '{"account_id": "ledgra_accounts", "payment_run_id": "ledgra_payment_runs", "journal_entry_id": "ledgra_journal_entries"}');
create index on public.ledgra_bill_payments (company_id, payment_date desc, id);

-- What became of a credit: each use of a credit note, a retainer or a vendor credit, on a document or paid back.
create table public.ledgra_credit_uses (
  like app.finance_record including all,
  credit_note_id uuid,
  retainer_id uuid,
  vendor_credit_id uuid,
  invoice_id uuid,
  bill_id uuid,
  bank_account_id uuid,
  amount numeric not null check (amount > 0),
  date date not null default (now() at time zone 'utc')::date,
  reference text,
  journal_entry_id uuid,
  constraint one_credit check (num_nonnulls(credit_note_id, retainer_id, vendor_credit_id) = 1),
  constraint one_use check (num_nonnulls(invoice_id, bill_id, bank_account_id) = 1)
);
select app.tie_finance('public.ledgra_credit_uses', '{"credit_note_id": "ledgra_credit_notes", "retainer_id": "ledgra_retainers",
  "vendor_credit_id": "ledgra_vendor_credits", "invoice_id": "ledgra_invoices", "bill_id": "ledgra_bills",
  "bank_account_id": "ledgra_bank_accounts", "journal_entry_id": "ledgra_journal_entries"}');

create table public.ledgra_drop_shipments (
  like app.finance_record including all,
  sales_order_id uuid not null,
  vendor_id uuid,
  purchase_order_id uuid,
  status text not null default 'requested',
  ship_to_override jsonb not null default '{}' check (jsonb_typeof(ship_to_override) = 'object'),
  notes text,
  tracking_number text
);
select app.tie_finance('public.ledgra_drop_shipments', '{"sales_order_id": "ledgra_sales_orders", "vendor_id": "ledgra_contacts",
  "purchase_order_id": "ledgra_purchase_orders"}');
select app.allow_steps('public.ledgra_drop_shipments', '{"requested": ["confirmed", "shipped", "cancelled"],
  "confirmed": ["shipped", "cancelled"], "shipped": ["delivered"], "delivered": [], "cancelled": []}');
select app.link_finance('public.ledgra_sales_order_lines', '{"linked_drop_shipment_id": "ledgra_drop_shipments"}');

-- ---------------------------------------------------------------- approvals, expenses, time

create table public.ledgra_approval_rules (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  document_type text not null check (document_type in ('purchase_order', 'bill', 'expense', 'reimbursement')),
  min_amount numeric not null default 0 check (min_amount >= 0),
  max_amount numeric check (max_amount >= min_amount),
  approver_ids uuid[] not null default '{}',
  mode text not null default 'sequential' check (mode in ('sequential', 'parallel')),
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_approval_rules');

create table public.ledgra_approval_requests (
  like app.finance_record including all,
  rule_id uuid,
  document_type text not null check (document_type in ('purchase_order', 'bill', 'expense', 'reimbursement')),
  document_id uuid not null,
  amount numeric,
  approver_ids uuid[] not null default '{}',
  -- As the rule had it when the document was put up.
  mode text not null default 'sequential' check (mode in ('sequential', 'parallel')),
  current_level integer not null default 0,
  status text not null default 'pending',
  decisions jsonb not null default '[]' check (jsonb_typeof(decisions) = 'array'),
  completed_at timestamptz
);
select app.tie_finance('public.ledgra_approval_requests');
-- A rule may go; what it asked for stays.
alter table public.ledgra_approval_requests add constraint ledgra_approval_requests_rule_id_fkey
  foreign key (rule_id) references public.ledgra_approval_rules (id) on delete set null;
create index on public.ledgra_approval_requests (rule_id);
create unique index one_pending_request on public.ledgra_approval_requests (document_id) where status = 'pending';
select app.allow_steps('public.ledgra_approval_requests', '{"pending": ["approved", "rejected", "cancelled"], "approved": [], "rejected": [], "cancelled": []}');

create table public.ledgra_expenses (
  like app.finance_record including all,
  date date not null,
  amount numeric not null check (amount >= 0),
  tax_amount numeric not null default 0 check (tax_amount between 0 and amount),
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  description text not null check (trim(description) <> ''),
  category_account_id uuid,
  payment_account_id uuid,
  contact_id uuid,
  notes text,
  is_billable boolean not null default false,
  project_id uuid,
  status text not null default 'pending',
  submitted_by uuid references auth.users (id) on delete set null,
  submitted_at timestamptz,
  approved_by uuid references auth.users (id) on delete set null,
  approved_at timestamptz,
  rejected_reason text,
  journal_entry_id uuid,
  receipt_url text,
  receipt_hash text,
  payment_source text not null default 'company_card' check (payment_source in ('personal_card', 'company_card', 'cash')),
  policy_violations jsonb not null default '[]' check (jsonb_typeof(policy_violations) = 'array')
);
select app.tie_finance('public.ledgra_expenses', '{"category_account_id": "ledgra_accounts", "payment_account_id": "ledgra_accounts",
  "contact_id": "ledgra_contacts", "project_id": "ledgra_projects", "journal_entry_id": "ledgra_journal_entries"}');
create index on public.ledgra_expenses (company_id, date);
select app.allow_steps('public.ledgra_expenses', '{"pending": ["approved", "rejected"], "rejected": ["pending"],
  "approved": ["pending", "reimbursed"], "reimbursed": ["approved"]}');

create table public.ledgra_time_entries (
  like app.finance_record including all,
  project_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  task_id uuid,
  date date not null,
  hours numeric not null default 0 check (hours between 0 and 24),
  rate numeric not null default 0 check (rate >= 0),
  is_billable boolean not null default true,
  description text check (length(description) <= 1000),
  timer_started_at timestamptz,
  invoice_id uuid,
  approval_status text not null default 'unsubmitted',
  approval_id uuid
);
select app.tie_finance('public.ledgra_time_entries', '{"project_id": "ledgra_projects", "invoice_id": "ledgra_invoices"}');
create unique index one_running_timer on public.ledgra_time_entries (user_id) where timer_started_at is not null;

-- ---------------------------------------------------------------- stock

create table public.ledgra_stock_locations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  item_id uuid not null,
  warehouse_id uuid not null,
  quantity_on_hand numeric not null default 0,
  avg_cost numeric not null default 0 check (avg_cost >= 0),
  -- The sum of what its movements were worth. The ledger's inventory accounts hold the same.
  value numeric not null default 0,
  updated_at timestamptz not null default now(),
  created_at timestamptz not null default now(),
  unique (company_id, item_id, warehouse_id)
);
select app.tie_finance('public.ledgra_stock_locations', '{"item_id": "ledgra_items", "warehouse_id": "ledgra_warehouses"}');

create table public.ledgra_stock_movements (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  item_id uuid not null,
  warehouse_id uuid not null,
  movement_date timestamptz not null default now(),
  source_type text not null,
  source_id uuid,
  source_line_id uuid,
  quantity_delta numeric not null,
  unit_cost numeric not null default 0,
  value_delta numeric not null default 0,
  running_quantity numeric not null,
  running_avg_cost numeric not null,
  description text,
  reference text,
  journal_entry_id uuid,
  created_by uuid default auth.uid(),
  created_at timestamptz not null default clock_timestamp()
);
select app.tie_finance('public.ledgra_stock_movements', '{"item_id": "ledgra_items", "warehouse_id": "ledgra_warehouses",
  "journal_entry_id": "ledgra_journal_entries"}');
create index on public.ledgra_stock_movements (company_id, movement_date desc, id desc);
create index on public.ledgra_stock_movements (source_id) where source_id is not null;

create table public.ledgra_stock_transfers (
  like app.finance_record including all,
  transfer_number text not null,
  transfer_date date not null,
  from_warehouse_id uuid not null,
  to_warehouse_id uuid not null check (to_warehouse_id <> from_warehouse_id),
  in_transit_account_id uuid,
  total_value numeric not null default 0,
  in_transit_value numeric not null default 0,
  status text not null default 'issued',
  notes text,
  issue_journal_entry_id uuid,
  receive_journal_entry_id uuid,
  received_at timestamptz,
  unique (company_id, transfer_number)
);
select app.tie_finance('public.ledgra_stock_transfers', '{"from_warehouse_id": "ledgra_warehouses", "to_warehouse_id": "ledgra_warehouses",
  "in_transit_account_id": "ledgra_accounts", "issue_journal_entry_id": "ledgra_journal_entries",
  "receive_journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_stock_transfers', '{"issued": ["received"], "received": []}');
select app.number_documents('stock_transfer', 'public.ledgra_stock_transfers', 'transfer_number');

create table public.ledgra_stock_transfer_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  transfer_id uuid not null,
  position integer not null default 0,
  item_id uuid not null,
  quantity numeric not null check (quantity > 0),
  quantity_received numeric check (quantity_received between 0 and quantity),
  unit_cost numeric not null default 0,
  description text
);
select app.tie_finance_lines('public.ledgra_stock_transfer_lines', 'transfer_id', 'ledgra_stock_transfers', '{"item_id": "ledgra_items"}');

create table public.ledgra_inventory_adjustments (
  like app.finance_record including all,
  adjustment_number text not null,
  adjustment_date date not null,
  reason text not null default 'other',
  description text,
  notes text,
  total_value_delta numeric not null default 0,
  status text not null default 'posted',
  journal_entry_id uuid,
  shrinkage_account_id uuid,
  write_off_account_id uuid,
  gain_account_id uuid,
  revaluation_account_id uuid,
  unique (company_id, adjustment_number)
);
select app.tie_finance('public.ledgra_inventory_adjustments', '{"journal_entry_id": "ledgra_journal_entries",
  "shrinkage_account_id": "ledgra_accounts", "write_off_account_id": "ledgra_accounts", "gain_account_id": "ledgra_accounts",
  "revaluation_account_id": "ledgra_accounts"}');
select app.number_documents('inventory_adjustment', 'public.ledgra_inventory_adjustments', 'adjustment_number');

create table public.ledgra_inventory_adjustment_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  adjustment_id uuid not null,
  position integer not null default 0,
  item_id uuid not null,
  warehouse_id uuid not null,
  quantity_delta numeric not null default 0,
  value_delta numeric,
  unit_cost_override numeric check (unit_cost_override >= 0),
  reason text not null default 'other',
  description text
);
select app.tie_finance_lines('public.ledgra_inventory_adjustment_lines', 'adjustment_id', 'ledgra_inventory_adjustments',
  '{"item_id": "ledgra_items", "warehouse_id": "ledgra_warehouses"}');

create table public.ledgra_stock_counts (
  like app.finance_record including all,
  warehouse_id uuid not null,
  count_number text not null,
  count_date date not null,
  status text not null default 'draft',
  scope text,
  blind_count boolean not null default false,
  notes text,
  total_lines integer not null default 0,
  total_variance_value numeric not null default 0,
  frozen_at timestamptz,
  frozen_by uuid references auth.users (id) on delete set null,
  counted_at timestamptz,
  approved_at timestamptz,
  approved_by uuid references auth.users (id) on delete set null,
  adjustment_id uuid,
  unique (company_id, count_number)
);
select app.tie_finance('public.ledgra_stock_counts', '{"warehouse_id": "ledgra_warehouses", "adjustment_id": "ledgra_inventory_adjustments"}');
select app.allow_steps('public.ledgra_stock_counts', '{"draft": ["in_progress", "cancelled"], "in_progress": ["counted", "cancelled"],
  "counted": ["in_progress", "approved", "cancelled"], "approved": ["counted", "posted"], "posted": [], "cancelled": []}');
select app.number_documents('stock_count', 'public.ledgra_stock_counts', 'count_number');

create table public.ledgra_stock_count_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  count_id uuid not null,
  position integer not null default 0,
  item_id uuid not null,
  expected_quantity numeric not null default 0,
  expected_unit_cost numeric not null default 0,
  counted_quantity numeric check (counted_quantity >= 0),
  variance_quantity numeric not null default 0,
  variance_value numeric not null default 0,
  note text,
  counted_at timestamptz,
  counted_by uuid references auth.users (id) on delete set null,
  unique (count_id, item_id)
);
select app.tie_finance_lines('public.ledgra_stock_count_lines', 'count_id', 'ledgra_stock_counts', '{"item_id": "ledgra_items"}');

-- Freight, duty and the like, added to what received goods cost.
create table public.ledgra_landed_costs (
  like app.finance_record including all,
  cost_date date not null,
  description text not null default '',
  amount numeric not null check (amount > 0),
  allocation_method text not null default 'value' check (allocation_method in ('value', 'quantity')),
  goods_receipt_id uuid,
  bill_id uuid,
  -- The account that its bill went to.
  account_id uuid,
  journal_entry_id uuid
);
select app.tie_finance('public.ledgra_landed_costs', '{"goods_receipt_id": "ledgra_goods_receipts", "bill_id": "ledgra_bills",
  "account_id": "ledgra_accounts", "journal_entry_id": "ledgra_journal_entries"}');

create table public.ledgra_inventory_integrations (
  like app.finance_record including all,
  provider text not null check (trim(provider) <> ''),
  name text,
  status text not null default 'inactive',
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object'),
  last_synced_at timestamptz
);
select app.tie_finance('public.ledgra_inventory_integrations');

-- The ledger's lines name contacts and projects of their own company.
select app.link_finance('public.ledgra_journal_lines', '{"contact_id": "ledgra_contacts", "project_id": "ledgra_projects"}');

-- ---------------------------------------------------------------- who may do what

-- What people write themselves.
select app.protect_finance(('public.ledgra_' || name)::regclass, area || '.view', area || '.edit') from (values
  ('contacts', 'sales'), ('projects', 'sales'), ('items', 'sales'), ('warehouses', 'sales'),
  ('commission_plans', 'sales'), ('salespersons', 'sales'), ('invoice_templates', 'sales'),
  ('recurring_schedules', 'sales'), ('payment_reminder_settings', 'sales'), ('time_entries', 'sales'),
  ('shipments', 'sales'), ('shipment_events', 'sales'), ('approval_rules', 'purchases'),
  ('inventory_integrations', 'purchases'), ('bank_accounts', 'banking'), ('bank_transactions', 'banking')) t (name, area);

-- Who sells and who buys share contacts and items, and everyone chooses among them.
do $$
declare v_table text;
begin
  foreach v_table in array '{contacts,projects,items,warehouses}'::text[] loop
    perform app.show_to_finance(('public.ledgra_' || v_table)::regclass);
    execute format('create policy add_to_buy on public.%I for insert to authenticated
      with check (company_id = any ((select app.my_finance_companies(''purchases.edit''))::uuid[]))', 'ledgra_' || v_table);
    execute format('create policy change_to_buy on public.%I for update to authenticated
      using (company_id = any ((select app.my_finance_companies(''purchases.edit''))::uuid[]))', 'ledgra_' || v_table);
  end loop;
  perform app.show_to_finance('public.ledgra_bank_accounts');
  perform app.show_to_finance('public.ledgra_stock_locations');
end $$;

-- What functions write, and people read.
do $$
declare v record;
begin
  for v in select 'sales' as area, unnest('{invoices,invoice_lines,invoice_payments,commission_entries,estimates,estimate_lines,
      sales_orders,sales_order_lines,delivery_notes,delivery_note_lines,packages,package_items,credit_notes,credit_note_lines,
      sales_returns,sales_return_lines,retainers,customer_statements,drop_shipments,credit_uses}'::text[]) as name
    union all select 'purchases', unnest('{purchase_orders,purchase_order_lines,bills,bill_lines,bill_payments,goods_receipts,
      goods_receipt_lines,vendor_credits,payment_runs,payment_run_lines,approval_requests,expenses,stock_locations,stock_movements,
      stock_transfers,stock_transfer_lines,inventory_adjustments,inventory_adjustment_lines,stock_counts,stock_count_lines,
      landed_costs}'::text[])
  loop
    perform app.protect_finance(('public.ledgra_' || v.name)::regclass, v.area || '.view', v.area || '.edit');
    perform app.only_read(('public.ledgra_' || v.name)::regclass);
  end loop;
end $$;

-- What people note on a document whatever its status.
grant update (template_id, footer) on public.ledgra_invoices to authenticated;
grant update (promise_date, backorder_notes) on public.ledgra_sales_order_lines to authenticated;

select app.announce('public.ledgra_contacts', 'public.ledgra_items', 'public.ledgra_invoices', 'public.ledgra_estimates',
  'public.ledgra_sales_orders', 'public.ledgra_bills', 'public.ledgra_purchase_orders', 'public.ledgra_stock_locations',
  'public.ledgra_bank_transactions', 'public.ledgra_expenses');

-- ---------------------------------------------------------------- saving a document

-- The documents that are saved with their lines. Their tables and numbers are those of app.number_documents.
create table app.document_kinds (
  kind text primary key,
  area text not null,
  label text not null,
  prefix text not null,
  lines_table text,
  parent_column text,
  -- Priced lines are worked out again, and the document's totals from them.
  is_priced boolean not null
);
insert into app.document_kinds values
  ('invoice', 'sales', 'Invoice', 'INV', 'ledgra_invoice_lines', 'invoice_id', true),
  ('estimate', 'sales', 'Estimate', 'EST', 'ledgra_estimate_lines', 'estimate_id', true),
  ('sales_order', 'sales', 'Order', 'SO', 'ledgra_sales_order_lines', 'order_id', true),
  ('credit_note', 'sales', 'Credit note', 'CN', 'ledgra_credit_note_lines', 'credit_note_id', true),
  ('bill', 'purchases', 'Bill', 'BILL', 'ledgra_bill_lines', 'bill_id', true),
  ('purchase_order', 'purchases', 'Purchase order', 'PO', 'ledgra_purchase_order_lines', 'po_id', true),
  ('delivery_note', 'sales', 'Delivery note', 'DN', 'ledgra_delivery_note_lines', 'delivery_note_id', false),
  ('sales_return', 'sales', 'Return', 'RMA', 'ledgra_sales_return_lines', 'return_id', false),
  ('goods_receipt', 'purchases', 'Goods receipt', 'GRN', 'ledgra_goods_receipt_lines', 'grn_id', false),
  ('payment_run', 'purchases', 'Payment run', 'RUN', 'ledgra_payment_run_lines', 'run_id', false),
  ('retainer', 'sales', 'Retainer', 'RTN', null, null, false),
  ('vendor_credit', 'purchases', 'Vendor credit', 'VC', null, null, false);

-- Writes the columns that a row names and leaves the others as they are.
create function app.write_row(p_table text, p_row jsonb) returns uuid language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_columns constant text := (select string_agg(quote_ident(key), ', ') from jsonb_object_keys(p_row) key);
begin
  if p_row ->> 'id' is not null then
    execute format('update public.%1$I set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $1))
      where id = ($1 ->> ''id'')::uuid returning id', p_table, v_columns) into v_id using p_row;
  end if;
  if v_id is null then
    execute format('insert into public.%1$I (%2$s) select %2$s from jsonb_populate_record(null::public.%1$I, $1) returning id',
      p_table, v_columns) into v_id using p_row;
  end if;
  return v_id;
end $$;

-- The company's currency in units of another one, as far as it is known: from the rates the company set.
create function app.exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when jsonb_typeof(rate) = 'number' and rate::numeric > 0 then rate::numeric end
  from (select settings #> array['fx', 'manual_rates', p_currency] as rate from public.ledgra_companies where id = p_company_id) c
$$;

-- The one rule for what a line comes to; src/lib/trade/priceLines.ts follows it on screen. Each step is
-- rounded, halves up. A tax rate decides over a typed tax.
create function app.price_lines(p_company_id uuid, p_lines jsonb, p_digits int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_lines jsonb;
begin
  with given as (
    select n, line, nullif(line ->> 'quantity', '')::numeric as quantity, coalesce(nullif(line ->> 'unit_price', '')::numeric, 0) as unit_price,
      coalesce(nullif(line ->> 'discount_percent', '')::numeric, 0) as percent,
      coalesce(nullif(line ->> 'discount_amount', '')::numeric, 0) as discount,
      coalesce(nullif(line ->> 'tax_amount', '')::numeric, 0) as tax,
      (select rate from public.ledgra_tax_rates where id = nullif(line ->> 'tax_rate_id', '')::uuid and company_id = p_company_id) as rate
    from jsonb_array_elements(p_lines) with ordinality l (line, n)
  ), priced as (
    select *, round(quantity * unit_price, p_digits) as gross from given
  ), reduced as (
    select *, round(case when percent > 0 then gross * percent / 100 else discount end, p_digits) as off from priced
  )
  select min(format('%s Line %s: %s', lpad(n::text, 6, '0'), n, case
      when coalesce(trim(line ->> 'description'), '') = '' then 'description required'
      when quantity is null or quantity <= 0 then 'quantity must be > 0'
      when unit_price < 0 then 'price must be ≥ 0'
      when percent not between 0 and 100 then 'discount % must be 0–100'
      when off < 0 then 'discount amount must be ≥ 0'
      when off > gross then 'the discount is more than the price'
      when tax < 0 then 'tax must be ≥ 0' end)) filter (where coalesce(trim(line ->> 'description'), '') = ''
        or quantity is null or quantity <= 0 or unit_price < 0 or percent not between 0 and 100 or off < 0 or off > gross or tax < 0) as fault,
    jsonb_agg(line || jsonb_build_object('position', n - 1, 'quantity', quantity, 'unit_price', unit_price,
      'discount_percent', percent, 'discount_amount', off, 'amount', gross - off,
      'tax_amount', round(coalesce((gross - off) * rate / 100, tax), p_digits)) order by n) as lines
  into v from reduced;
  if v.fault is not null then raise exception '%', substr(v.fault, 8) using errcode = '23514'; end if;
  return coalesce(v.lines, '[]');
end $$;

-- Saves a document with its lines and, when it is new, its number. Only drafts change. Without lines given,
-- those there are stay. For functions: whoever calls checks the right, and may write any column.
create function app.save_document(p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_base text;
  v_old jsonb;
  v_row jsonb := p_document || jsonb_build_object('company_id', p_company_id);
  v_lines jsonb := p_lines;
  v_line jsonb;
  v_id uuid := p_document ->> 'id';
  v_kept uuid[];
begin
  select d.*, n.table_name, n.column_name into k
  from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind = p_kind;
  if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;

  if v_id is not null then
    execute format('select to_jsonb(t) from public.%I t where id = $1 and company_id = $2 for update', k.table_name)
    into v_old using v_id, p_company_id;
    if v_old is null then
      raise exception '% not found', k.label using errcode = 'PT404';
    elsif v_old ->> 'status' <> 'draft' then
      raise exception 'Only draft %s can be edited', lower(k.label) using errcode = 'PT409';
    end if;
  end if;
  if coalesce(trim(v_row ->> k.column_name), '') = '' then
    v_row := v_row - k.column_name;
    if v_old is null then
      v_row := v_row || jsonb_build_object(k.column_name, app.next_number(p_company_id, p_kind, k.prefix));
    end if;
  end if;
  if v_old is null then v_row := '{"status": "draft"}' || v_row; end if;

  if exists (select from pg_attribute where attrelid = ('public.' || k.table_name)::regclass and attname = 'exchange_rate') then
    if k.kind <> 'goods_receipt' then
      v_row := v_row || jsonb_build_object('currency', coalesce(nullif(v_row ->> 'currency', ''), v_old ->> 'currency', v_base));
      if v_row ->> 'currency' = v_base then
        v_row := v_row || '{"exchange_rate": null}';
      elsif coalesce(v_row ->> 'exchange_rate', '') = '' and (v_old is null or v_old ->> 'currency' <> v_row ->> 'currency') then
        v_row := v_row || jsonb_build_object('exchange_rate', app.exchange_rate(p_company_id, v_row ->> 'currency', current_date));
      end if;
    end if;
  end if;

  if k.is_priced and p_lines is not null then
    v_lines := app.price_lines(p_company_id, case when p_kind = 'sales_order' then (
      select coalesce(jsonb_agg(l - 'discount_pct' || jsonb_build_object('discount_percent', coalesce(l -> 'discount_pct', l -> 'discount_percent')) order by n), '[]')
      from jsonb_array_elements(p_lines) with ordinality x (l, n)) else p_lines end, app.booked_digits(v_row ->> 'currency'));
    if v_lines <> '[]' then
      v_row := v_row || (
        select jsonb_build_object('subtotal', sum(l.amount), 'discount_total', sum(l.discount_amount), 'tax_total', sum(l.tax_amount),
          'total', sum(l.amount + l.tax_amount))
        from jsonb_populate_recordset(null::app.document_line, v_lines) l);
    end if;
  end if;
  v_id := app.write_row(k.table_name, v_row);

  if v_lines is not null and k.lines_table is not null then
    -- A line that stays keeps its id, since others may name it.
    execute format('delete from public.%1$I where %2$I = $1 and id <> all ($2)', k.lines_table, k.parent_column)
    using v_id, (select coalesce(array_agg((l ->> 'id')::uuid) filter (where l ->> 'id' is not null), '{}') from jsonb_array_elements(v_lines) l);
    execute format('select array_agg(id) from public.%1$I where %2$I = $1', k.lines_table, k.parent_column) into v_kept using v_id;
    for v_line in select l || jsonb_build_object('position', n - 1, 'company_id', p_company_id, k.parent_column, v_id)
      from jsonb_array_elements(v_lines) with ordinality x (l, n) order by n
    loop
      if not coalesce((v_line ->> 'id')::uuid = any (v_kept), false) then v_line := v_line - 'id'; end if;
      if p_kind = 'sales_order' then
        v_line := v_line - 'discount_percent' || jsonb_build_object('discount_pct', v_line -> 'discount_percent');
      end if;
      perform app.write_row(k.lines_table, v_line);
    end loop;
  end if;

  if p_kind = 'sales_return' and v_lines is not null then
    update public.ledgra_sales_return_lines set amount = round(quantity * unit_price, 4) where return_id = v_id;
    update public.ledgra_sales_returns set refund_amount = (
      select coalesce(sum(quantity * unit_price + tax_amount), 0) from public.ledgra_sales_return_lines where return_id = v_id) where id = v_id;
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;

-- ---------------------------------------------------------------- posting to the ledger

-- What each step of the trade posts: the parts of its entry, the side each stands on, and the default
-- account where the record names none. A part below 0 changes sides. To take a step back, its entry is reversed.
create table app.postings (
  step text not null,
  part text not null,
  side text not null check (side in ('debit', 'credit')),
  purpose text not null,
  primary key (step, part)
);
insert into app.postings values
  ('invoice', 'receivable', 'debit', 'receivables'),
  ('invoice', 'revenue', 'credit', 'sales'),
  ('invoice', 'tax', 'credit', 'output_tax'),
  ('customer_paid', 'money', 'debit', 'clearing'),
  ('customer_paid', 'receivable', 'credit', 'receivables'),
  ('customer_paid', 'rounding', 'credit', 'rounding'),
  ('retainer', 'money', 'debit', 'clearing'),
  ('retainer', 'credit', 'credit', 'customer_credits'),
  ('credit_note', 'revenue', 'debit', 'sales'),
  ('credit_note', 'tax', 'debit', 'output_tax'),
  ('credit_note', 'credit', 'credit', 'customer_credits'),
  ('customer_credit_applied', 'credit', 'debit', 'customer_credits'),
  ('customer_credit_applied', 'receivable', 'credit', 'receivables'),
  ('customer_credit_refunded', 'credit', 'debit', 'customer_credits'),
  ('customer_credit_refunded', 'money', 'credit', 'clearing'),
  ('return_repaid', 'revenue', 'debit', 'sales'),
  ('return_repaid', 'tax', 'debit', 'output_tax'),
  ('return_repaid', 'money', 'credit', 'clearing'),
  ('bill', 'received', 'debit', 'goods_not_billed'),
  ('bill', 'variance', 'debit', 'price_variance'),
  ('bill', 'cost', 'debit', 'purchases'),
  ('bill', 'tax', 'debit', 'input_tax'),
  ('bill', 'payable', 'credit', 'payables'),
  ('supplier_paid', 'payable', 'debit', 'payables'),
  ('supplier_paid', 'rounding', 'debit', 'rounding'),
  ('supplier_paid', 'money', 'credit', 'clearing'),
  ('vendor_credit', 'credit', 'debit', 'supplier_credits'),
  ('vendor_credit', 'cost', 'credit', 'purchases'),
  ('vendor_credit_applied', 'payable', 'debit', 'payables'),
  ('vendor_credit_applied', 'credit', 'credit', 'supplier_credits'),
  -- Movements of stock, by their source type. What leaves is below 0.
  ('grn', 'inventory', 'debit', 'inventory'),
  ('grn', 'counter', 'credit', 'goods_not_billed'),
  ('sale', 'inventory', 'debit', 'inventory'),
  ('sale', 'counter', 'credit', 'cost_of_goods'),
  ('sale_return', 'inventory', 'debit', 'inventory'),
  ('sale_return', 'counter', 'credit', 'cost_of_goods'),
  ('transfer_out', 'inventory', 'debit', 'inventory'),
  ('transfer_out', 'counter', 'credit', 'inventory_in_transit'),
  ('transfer_in', 'inventory', 'debit', 'inventory'),
  ('transfer_in', 'counter', 'credit', 'inventory_in_transit'),
  ('adjustment', 'inventory', 'debit', 'inventory'),
  ('adjustment', 'counter', 'credit', 'shrinkage'),
  ('opening', 'inventory', 'debit', 'inventory'),
  ('opening', 'counter', 'credit', 'opening_balance_equity'),
  ('landed_cost', 'inventory', 'debit', 'inventory'),
  ('landed_cost', 'sold', 'debit', 'cost_of_goods'),
  ('landed_cost', 'counter', 'credit', 'purchases'),
  -- What is left in a location that is empty or overdrawn, and so worth nothing.
  ('rest', 'inventory', 'debit', 'inventory'),
  ('rest', 'counter', 'credit', 'cost_of_goods');

-- The account for a purpose: the company's default, else the first that fits by its kind.
create function app.posting_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id constant uuid := app.default_account(p_company_id, p_purpose);
begin
  if v_id is not null then return v_id; end if;
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active and case p_purpose
      when 'receivables' then account_type = 'asset' and sub_type = 'accounts_receivable'
      when 'payables' then account_type = 'liability' and sub_type = 'accounts_payable'
      when 'sales' then account_type = 'revenue'
      when 'output_tax' then account_type = 'liability' and sub_type = 'other_current_liability'
      else false end
    order by p_purpose = 'output_tax' and name ilike '%tax%' desc, code, id limit 1);
end $$;

-- Posts the parts of a step: a list of step, part and amount, and where they apply account_id, description,
-- contact_id, project_id, tax_rate_id, and base, the amount in the company's currency where it was booked at
-- another rate. What the rates leave over is a realised gain or loss. A contact_id of the entry is that of all its lines.
create function app.post_parts(p_company_id uuid, p_entry jsonb, p_parts jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_digits int;
  v_base text;
  v_rate constant numeric := coalesce((p_entry ->> 'exchange_rate')::numeric, 1);
  v record;
begin
  select base_currency, app.booked_digits(base_currency) into strict v_base, v_digits from public.ledgra_companies where id = p_company_id;
  with parts as (
    select n, p.*, coalesce(p.contact_id, (p_entry ->> 'contact_id')::uuid) as whose, t.side, t.purpose, case when p.amount <> 0 then p.amount else p.base end < 0 as is_turned
    from jsonb_array_elements(p_parts) with ordinality x (part, n)
    cross join lateral jsonb_to_record(x.part) p (step text, part text, amount numeric, base numeric, account_id uuid,
      description text, contact_id uuid, project_id uuid, tax_rate_id uuid)
    left join app.postings t on t.step = p.step and t.part = p.part
  ), purposes as materialized (
    select purpose, app.posting_account(p_company_id, purpose) as id from parts where account_id is null group by purpose
  ), lines as (
    select min(n) as n, coalesce(p.account_id, a.id) as account_id, (p.side = 'debit') <> p.is_turned as is_debit,
      sum(abs(p.amount)) as amount, case when count(p.base) > 0 then sum(abs(coalesce(p.base, round(p.amount / v_rate, v_digits)))) end as base,
      p.description, p.whose as contact_id, p.project_id, p.tax_rate_id, min(p.purpose) as purpose, bool_or(p.side is null) as is_unknown,
      min(p.step || ' ' || p.part) as name
    from parts p left join purposes a on a.purpose = p.purpose
    where p.amount <> 0 or p.base <> 0
    group by 2, 3, p.description, p.whose, p.project_id, p.tax_rate_id
  )
  select jsonb_agg(jsonb_strip_nulls(jsonb_build_object('account_id', account_id, 'description', description,
      'contact_id', contact_id, 'project_id', project_id, 'tax_rate_id', tax_rate_id,
      case when is_debit then 'debit' else 'credit' end, amount,
      case when is_debit then 'base_debit' else 'base_credit' end, base)) order by n) as lines,
    min(name) filter (where is_unknown) as unknown, min(purpose) filter (where account_id is null) as missing,
    -- Only amounts booked at different rates leave more over than their rounding.
    sum(case when is_debit then 1 else -1 end * coalesce(base, round(amount / v_rate, v_digits))) as rest,
    count(*) as count, count(base) > 0 as is_mixed
  into v from lines;
  if v.unknown is not null then
    raise exception 'Nothing says how "%" is posted.', v.unknown;
  elsif v.missing is not null then
    raise exception 'Set an account for "%" in Default Accounts.', replace(v.missing, '_', ' ') using errcode = '23514';
  elsif v.lines is null then
    return null;
  end if;
  if v.is_mixed and abs(v.rest) > v.count * 0.5 * 10 ^ -v_digits then
    v.lines := v.lines || jsonb_build_object('account_id', app.default_account(p_company_id, case when v.rest > 0 then 'realized_gain' else 'realized_loss' end),
      case when v.rest > 0 then 'base_credit' else 'base_debit' end, abs(v.rest), 'description', 'Exchange difference');
  end if;
  return app.post_entry(p_company_id, p_entry - 'contact_id', v.lines);
end $$;

-- ---------------------------------------------------------------- moving stock

-- Moves stock at its moving average and posts what that is worth, in one entry; null where nothing has value.
--
-- p_entry: as for app.post_entry; its source_type and source_id are those of the movements too.
-- p_movements: a list of item_id, warehouse_id and quantity_delta, with unit_cost for what comes in; where they
--   apply override_unit_cost for what leaves, value_delta for a change of value alone (quantity 0), description,
--   reference, source_line_id, and account_id for the other side of the entry.
-- p_more: further parts for the same entry.
--
-- Items that aren't tracked are passed over. src/lib/trade/applyStockMovement.ts is the same rule for plans.
create function app.move_stock(
  p_company_id uuid, p_kind text, p_entry jsonb, p_movements jsonb, p_allow_negative boolean default false, p_more jsonb default '[]'
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  m record;
  v_at public.ledgra_stock_locations;
  v_quantity numeric;
  v_cost numeric;
  v_value numeric;
  v_average numeric;
  v_parts jsonb := p_more;
  v_new uuid[] := '{}';
  v_items uuid[] := '{}';
  v_id uuid;
  v_entry uuid;
  v_moment constant timestamptz := coalesce((p_entry ->> 'date')::date + (now() at time zone 'utc')::time at time zone 'utc', now());
  v_digits int;
begin
  perform app.lock_books(p_company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = p_company_id;
  for m in
    select n, x.*, i.name, i.inventory_account_id, i.cogs_account_id, i.id as found, i.track_inventory
    from jsonb_array_elements(p_movements) with ordinality l (line, n)
    cross join lateral jsonb_to_record(l.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, unit_cost numeric,
      override_unit_cost numeric, value_delta numeric, source_line_id uuid, description text, reference text, account_id uuid)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    order by n
  loop
    if m.found is null then raise exception 'item_id is required' using errcode = '23514', detail = 'item_required'; end if;
    continue when not m.track_inventory;
    if m.warehouse_id is null then
      raise exception 'warehouse_id is required' using errcode = '23514', detail = 'warehouse_required';
    elsif m.quantity_delta is null then
      raise exception 'quantity_delta must be a finite number' using errcode = '23514', detail = 'not_a_number';
    end if;
    insert into public.ledgra_stock_locations (company_id, item_id, warehouse_id) values (p_company_id, m.item_id, m.warehouse_id)
    on conflict (company_id, item_id, warehouse_id) do nothing;
    select * into v_at from public.ledgra_stock_locations
    where company_id = p_company_id and item_id = m.item_id and warehouse_id = m.warehouse_id for update;

    v_quantity := round(m.quantity_delta, 6);
    if v_quantity = 0 then
      v_cost := 0;
      v_value := round(coalesce(m.value_delta, 0), v_digits);
      if v_value = 0 then
        raise exception 'Movement with zero quantity must carry a non-zero value_delta' using errcode = '23514', detail = 'zero_quantity_without_revaluation';
      elsif v_at.quantity_on_hand <= 0 then
        raise exception 'Cannot revalue a balance with zero on hand' using errcode = '23514', detail = 'revaluation_requires_positive_qty';
      elsif v_at.quantity_on_hand * v_at.avg_cost + v_value < 0 then
        raise exception 'Revaluation would push inventory value below zero' using errcode = '23514', detail = 'revaluation_would_make_negative_value';
      end if;
      v_average := round((v_at.quantity_on_hand * v_at.avg_cost + v_value) / v_at.quantity_on_hand, 6);
    elsif v_quantity > 0 then
      v_cost := round(m.unit_cost, 6);
      if v_cost is null then
        raise exception 'Inbound movements require a unit_cost' using errcode = '23514', detail = 'inbound_needs_cost';
      elsif v_cost < 0 then
        raise exception 'unit_cost must be ≥ 0' using errcode = '23514', detail = 'negative_unit_cost';
      end if;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then
        round((v_at.quantity_on_hand * v_at.avg_cost + v_quantity * v_cost) / (v_at.quantity_on_hand + v_quantity), 6) else 0 end;
    else
      if -v_quantity > v_at.quantity_on_hand and not p_allow_negative then
        raise exception 'Insufficient stock: requested %, on hand %', trim_scale(-v_quantity), trim_scale(v_at.quantity_on_hand)
          using errcode = 'PT409', detail = 'insufficient_stock', hint = m.name;
      end if;
      v_cost := case when m.override_unit_cost >= 0 then round(m.override_unit_cost, 6) else v_at.avg_cost end;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then v_at.avg_cost else 0 end;
    end if;

    update public.ledgra_stock_locations set quantity_on_hand = quantity_on_hand + v_quantity, avg_cost = v_average,
      value = value + v_value, updated_at = now()
    where id = v_at.id returning * into v_at;
    insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
      quantity_delta, unit_cost, value_delta, running_quantity, running_avg_cost, description, reference)
    values (p_company_id, m.item_id, m.warehouse_id, v_moment, p_kind, (p_entry ->> 'source_id')::uuid, m.source_line_id,
      v_quantity, v_cost, v_value, v_at.quantity_on_hand, v_average, m.description, coalesce(m.reference, p_entry ->> 'reference'))
    returning id into v_id;
    v_new := v_new || v_id;
    v_items := v_items || m.item_id;
    v_parts := v_parts || jsonb_build_array(
      jsonb_build_object('step', p_kind, 'part', 'inventory', 'amount', v_value, 'account_id', m.inventory_account_id),
      jsonb_build_object('step', p_kind, 'part', 'counter', 'amount', v_value, 'account_id',
        coalesce(m.account_id, case when p_kind in ('sale', 'sale_return') then m.cogs_account_id end)));

    -- An empty or overdrawn location is worth nothing, whatever its movements were rounded to or issued at.
    if v_at.quantity_on_hand <= 0 and v_at.value <> 0 then
      update public.ledgra_stock_locations set value = 0 where id = v_at.id;
      insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
        quantity_delta, value_delta, running_quantity, running_avg_cost, description, reference)
      values (p_company_id, m.item_id, m.warehouse_id, v_moment, 'rest', (p_entry ->> 'source_id')::uuid, m.source_line_id,
        0, -v_at.value, v_at.quantity_on_hand, 0, 'Value left over', p_entry ->> 'reference')
      returning id into v_id;
      v_new := v_new || v_id;
      v_parts := v_parts || jsonb_build_array(
        jsonb_build_object('step', 'rest', 'part', 'inventory', 'amount', -v_at.value, 'account_id', m.inventory_account_id),
        jsonb_build_object('step', 'rest', 'part', 'counter', 'amount', -v_at.value, 'account_id', m.cogs_account_id));
    end if;
  end loop;

  v_entry := app.post_parts(p_company_id, p_entry, v_parts);
  update public.ledgra_stock_movements set journal_entry_id = v_entry where id = any (v_new);
  update public.ledgra_items i set quantity_on_hand = l.quantity,
    cost_price = case when l.quantity > 0 then greatest(l.value / l.quantity, 0) else i.cost_price end
  from (
    select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
    where item_id = any (v_items) group by item_id
  ) l where i.id = l.item_id;
  return v_entry;
end $$;

-- ---------------------------------------------------------------- what each document does to the ledger and the stock

-- What lines sold come to: their revenue, by account, and their tax. Without lines, the document's totals.
create function app.sales_parts(p_step text, p_name text, p_lines jsonb, p_subtotal numeric, p_tax numeric) returns jsonb
language sql stable security definer set search_path = '' as $$
  with lines as (
    select n, l.*, i.income_account_id, r.output_account_id
    from jsonb_array_elements(coalesce(p_lines, '[]')) with ordinality x (line, n)
    cross join lateral jsonb_populate_record(null::app.document_line, x.line) l
    left join public.ledgra_items i on i.id = l.item_id
    left join public.ledgra_tax_rates r on r.id = l.tax_rate_id
  ), parts as (
    select 1 as sort, n, 'revenue' as part, amount, coalesce(account_id, income_account_id) as account_id, project_id,
      null::uuid as tax_rate_id, p_name as description from lines
    union all
    select 2, n, 'tax', tax_amount, output_account_id, null, tax_rate_id, 'Sales tax — ' || p_name from lines
    union all
    select 1, 0, 'revenue', p_subtotal, null, null, null, p_name where not exists (select from lines)
    union all
    select 2, 0, 'tax', p_tax, null, null, null, 'Sales tax — ' || p_name where not exists (select from lines)
  )
  select jsonb_agg(to_jsonb(parts) || jsonb_build_object('step', p_step) order by sort, n) from parts
$$;

create function app.part(p_step text, p_part text, p_amount numeric, p_more jsonb default '{}') returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_more || jsonb_build_object('step', p_step, 'part', p_part, 'amount', p_amount))
$$;

-- What a further amount of a document is worth in the company's currency at the document's own rate. The
-- parts add up to the whole, to the cent. Null where the document is in that currency.
create function app.booked_part(p_company_id uuid, p_rate numeric, p_before numeric, p_amount numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round((p_before + p_amount) / p_rate, d) - round(p_before / p_rate, d)
  from (select app.booked_digits(base_currency) as d from public.ledgra_companies where id = p_company_id) c
$$;

create function app.post_invoice(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_invoices;
begin
  select * into strict v from public.ledgra_invoices where id = p_id;
  return app.post_parts(v.company_id, jsonb_build_object('entry_number', 'INV-JE-' || v.invoice_number, 'date', v.issue_date,
      'description', 'Revenue for invoice ' || v.invoice_number, 'reference', v.invoice_number, 'source_type', 'invoice', 'source_id', v.id,
      'currency', v.currency, 'exchange_rate', v.exchange_rate, 'contact_id', v.contact_id, 'created_by', v.created_by),
    app.part('invoice', 'receivable', v.total, jsonb_build_object('description', 'Invoice ' || v.invoice_number))
      || app.sales_parts('invoice', 'Invoice ' || v.invoice_number,
        (select jsonb_agg(l order by position) from public.ledgra_invoice_lines l where invoice_id = p_id), v.subtotal, v.tax_total));
end $$;

create function app.post_credit_note(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_credit_notes;
begin
  select * into strict v from public.ledgra_credit_notes where id = p_id;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Credit note ' || v.credit_number,
      'reference', v.credit_number, 'source_type', 'credit_note', 'source_id', v.id, 'currency', v.currency,
      'exchange_rate', v.exchange_rate, 'contact_id', v.contact_id),
    app.sales_parts('credit_note', 'Credit note ' || v.credit_number,
        (select jsonb_agg(l order by position) from public.ledgra_credit_note_lines l where credit_note_id = p_id), v.subtotal, v.tax_total)
      || app.part('credit_note', 'credit', v.total));
end $$;

-- Goods that came with a receipt are taken off what is not yet billed, at what they were received for; what
-- the supplier charges beside that is a difference in price. Everything else is a cost of its own account.
create function app.post_bill(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bills;
  l record;
  v_parts jsonb;
  v_base numeric;
  v_open record;
  v_received numeric;
begin
  select * into strict v from public.ledgra_bills where id = p_id;
  v_parts := '[]';
  for l in
    select b.*, coalesce(b.account_id, i.expense_account_id) as cost_account, r.input_account_id
    from public.ledgra_bill_lines b
    left join public.ledgra_items i on i.id = b.item_id
    left join public.ledgra_tax_rates r on r.id = b.tax_rate_id
    where b.bill_id = p_id order by b.position
  loop
    -- What the line's goods were received for, less what earlier bills have taken off.
    select sum(m.quantity_delta) - coalesce(max(billed.quantity), 0) as quantity, sum(m.value_delta) - coalesce(max(billed.cost), 0) as value
    into v_open
    from public.ledgra_goods_receipt_lines g
    join public.ledgra_stock_movements m on m.source_line_id = g.id and m.source_type = 'grn'
    left join lateral (
      select sum(o.quantity) as quantity, sum(o.received_cost) as cost
      from public.ledgra_bill_lines o join public.ledgra_bills ob on ob.id = o.bill_id
      where o.received_cost is not null and o.id <> l.id and ob.status <> 'void'
        and (o.goods_receipt_line_id = l.goods_receipt_line_id or l.goods_receipt_line_id is null and o.po_line_id = l.po_line_id)
    ) billed on true
    where g.id = l.goods_receipt_line_id or l.goods_receipt_line_id is null and g.po_line_id = l.po_line_id;

    v_base := app.booked_part(v.company_id, coalesce(v.exchange_rate, 1), 0, l.amount);
    if v_open.quantity > 0 then
      v_received := case when l.quantity >= v_open.quantity then v_open.value else
        app.booked_part(v.company_id, 1, 0, v_open.value * l.quantity / v_open.quantity) end;
      update public.ledgra_bill_lines set received_cost = v_received where id = l.id;
      v_parts := v_parts || case when v.exchange_rate is null then
          app.part('bill', 'received', v_received) || app.part('bill', 'variance', l.amount - v_received)
        else
          app.part('bill', 'received', l.amount, jsonb_build_object('base', v_received))
            || app.part('bill', 'variance', 0, jsonb_build_object('base', v_base - v_received)) end;
    else
      v_parts := v_parts || app.part('bill', 'cost', l.amount, jsonb_build_object('account_id', l.cost_account, 'project_id', l.project_id));
    end if;
    v_parts := v_parts || app.part('bill', 'tax', l.tax_amount, jsonb_build_object('account_id', l.input_account_id, 'tax_rate_id', l.tax_rate_id));
  end loop;
  if v_parts = '[]' then
    v_parts := app.part('bill', 'cost', v.subtotal) || app.part('bill', 'tax', v.tax_total);
  end if;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Bill ' || v.bill_number,
      'reference', v.bill_number, 'source_type', 'bill', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate,
      'contact_id', v.contact_id),
    v_parts || app.part('bill', 'payable', v.total));
end $$;

-- The warehouse that goods leave from or come to where nothing names one.
create function app.default_warehouse(p_company_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_warehouses where company_id = p_company_id and is_active order by is_default desc, created_at, id limit 1
$$;

-- An order is as far as its lines are.
create function app.follow_sales_order(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_sales_orders o set status = l.status
  from (
    select case when bool_and(shipped_quantity >= quantity) then 'shipped' else 'partially_shipped' end as status
    from public.ledgra_sales_order_lines where order_id = p_id having bool_or(shipped_quantity > 0)
  ) l where o.id = p_id and o.status not in ('closed', 'cancelled') and o.status <> l.status
$$;

create function app.ship_delivery_note(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_delivery_notes;
  v_entry uuid;
begin
  select * into strict v from public.ledgra_delivery_notes where id = p_id;
  v_entry := app.move_stock(v.company_id, 'sale', jsonb_build_object('date', coalesce(v.ship_date, (now() at time zone 'utc')::date),
      'description', 'Delivery note ' || v.note_number, 'reference', v.note_number, 'source_type', 'delivery_note', 'source_id', v.id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', -l.quantity, 'source_line_id', l.id,
        'description', l.description, 'warehouse_id', coalesce(l.warehouse_id, v.warehouse_id, app.default_warehouse(v.company_id)))
        order by l.position), '[]')
     from public.ledgra_delivery_note_lines l where l.delivery_note_id = p_id and l.item_id is not null and l.quantity > 0));
  -- What a package holds counted as shipped when it was packed.
  if not exists (select from public.ledgra_packages where delivery_note_id = p_id) then
    update public.ledgra_sales_order_lines o set shipped_quantity = o.shipped_quantity + l.quantity
    from (select sales_order_line_id, sum(quantity) as quantity from public.ledgra_delivery_note_lines
      where delivery_note_id = p_id group by 1) l where o.id = l.sales_order_line_id;
  end if;
  perform app.follow_sales_order(v.sales_order_id);
  return v_entry;
end $$;

-- Receives goods for an order, or takes a receipt back (p_sign -1) at the cost at which they came.
create function app.post_goods_receipt(p_id uuid, p_sign int default 1) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_goods_receipts;
  o public.ledgra_purchase_orders;
  v_over record;
  v_rate numeric;
  v_entry uuid;
begin
  select * into strict v from public.ledgra_goods_receipts where id = p_id;
  select * into strict o from public.ledgra_purchase_orders where id = v.po_id for update;
  if o.status = 'cancelled' then
    raise exception 'Cancelled purchase orders cannot receive goods.' using errcode = 'PT409';
  end if;
  select coalesce(l.description, 'Line') as name, l.received_quantity, p.quantity - p.quantity_received as outstanding into v_over
  from public.ledgra_goods_receipt_lines l join public.ledgra_purchase_order_lines p on p.id = l.po_line_id
  where l.grn_id = p_id and l.received_quantity > p.quantity - p.quantity_received order by l.position limit 1;
  if p_sign > 0 and v_over.name is not null then
    raise exception '%: receiving % exceeds outstanding %.', v_over.name, trim_scale(v_over.received_quantity), trim_scale(v_over.outstanding)
      using errcode = '23514';
  elsif not exists (select from public.ledgra_goods_receipt_lines where grn_id = p_id and received_quantity > 0) then
    raise exception 'Enter at least one received quantity.' using errcode = '23514';
  elsif p_sign < 0 and exists (
    select from public.ledgra_bill_lines b join public.ledgra_bills h on h.id = b.bill_id
    join public.ledgra_goods_receipt_lines g on g.id = b.goods_receipt_line_id or g.po_line_id = b.po_line_id
    where g.grn_id = p_id and b.received_cost is not null and h.status <> 'void')
  then
    raise exception 'These goods are billed. Void the bill first.' using errcode = 'PT409';
  end if;
  v_rate := coalesce(v.exchange_rate, app.exchange_rate(v.company_id, o.currency, v.receipt_date), o.exchange_rate);
  if v_rate is null and o.currency <> (select base_currency from public.ledgra_companies where id = v.company_id) then
    raise exception 'Enter the exchange rate of % on the day of receipt.', o.currency using errcode = '23514';
  end if;
  v_entry := app.move_stock(v.company_id, 'grn', jsonb_build_object('date', case when p_sign > 0 then v.receipt_date else current_date end,
      'description', case when p_sign > 0 then 'Goods receipt ' else 'Taken back: goods receipt ' end || v.grn_number,
      'reference', v.grn_number, 'source_type', 'goods_receipt', 'source_id', v.id, 'source_step', case when p_sign > 0 then '' else 'taken back' end,
      'contact_id', o.contact_id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', p_sign * l.received_quantity, 'source_line_id', l.id,
        'unit_cost', l.cost, 'override_unit_cost', l.cost, 'description', l.description,
        'warehouse_id', coalesce(l.warehouse_id, v.warehouse_id, app.default_warehouse(v.company_id))) order by l.position), '[]')
     from (select g.*, coalesce(g.unit_cost, p.amount / p.quantity, 0) / coalesce(v_rate, 1) as cost
       from public.ledgra_goods_receipt_lines g left join public.ledgra_purchase_order_lines p on p.id = g.po_line_id
       where g.grn_id = p_id and g.item_id is not null and g.received_quantity > 0) l));

  update public.ledgra_purchase_order_lines p set quantity_received = greatest(p.quantity_received + p_sign * l.quantity, 0)
  from (select po_line_id, sum(received_quantity) as quantity from public.ledgra_goods_receipt_lines where grn_id = p_id group by 1) l
  where p.id = l.po_line_id;
  update public.ledgra_purchase_orders set status = s.status
  from (select case when bool_and(quantity_received >= quantity) then 'received' when bool_or(quantity_received > 0) then 'partial' else 'sent' end
    as status from public.ledgra_purchase_order_lines where po_id = o.id) s
  where id = o.id and ledgra_purchase_orders.status <> s.status;
  return v_entry;
end $$;

-- Puts returned goods back at what they left for: that of the invoice's own delivery where there is one.
create function app.receive_return(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_sales_returns;
begin
  select * into strict v from public.ledgra_sales_returns where id = p_id;
  return app.move_stock(v.company_id, 'sale_return', jsonb_build_object('date', (now() at time zone 'utc')::date,
      'description', 'Return ' || v.rma_number, 'reference', v.rma_number, 'source_type', 'sales_return', 'source_id', v.id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', l.quantity, 'source_line_id', l.id,
        'description', l.description, 'unit_cost', coalesce(sold.unit_cost, i.cost_price),
        'warehouse_id', coalesce(v.warehouse_id, sold.warehouse_id, app.default_warehouse(v.company_id))) order by l.position), '[]')
     from public.ledgra_sales_return_lines l join public.ledgra_items i on i.id = l.item_id
     left join lateral (
       select m.unit_cost, m.warehouse_id from public.ledgra_stock_movements m
       left join public.ledgra_delivery_notes d on d.id = m.source_id
       where m.item_id = l.item_id and m.source_type = 'sale'
       order by d.invoice_id = v.original_invoice_id desc nulls last, m.movement_date desc limit 1
     ) sold on true
     where l.return_id = p_id and l.restock));
end $$;

-- The lines of a return, with the accounts and tax rates under which they were sold.
create function app.returned_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), i.name, 'Returned goods'),
    'quantity', l.quantity, 'unit_price', l.unit_price, 'amount', round(l.amount, 2), 'tax_amount', round(l.tax_amount, 2),
    'tax_rate_id', s.tax_rate_id, 'account_id', s.account_id) order by l.position)
  from public.ledgra_sales_return_lines l
  left join public.ledgra_invoice_lines s on s.id = l.original_invoice_line_id
  left join public.ledgra_items i on i.id = l.item_id
  where l.return_id = p_id
$$;

-- ---------------------------------------------------------------- payments and credits

-- What is paid of an invoice or a bill follows from its payments and the credits used on it.
create function app.settle(p_kind text, p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_paid numeric;
  v_status text;
begin
  if p_kind = 'invoice' then
    select coalesce((select sum(amount) from public.ledgra_invoice_payments where invoice_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where invoice_id = p_id), 0) into v_paid;
    update public.ledgra_invoices set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' when status = 'viewed' then status else 'sent' end,
      paid_at = case when total - v_paid <= 0.005 then coalesce(paid_at, now()) end
    where id = p_id;
  else
    select coalesce((select sum(amount) from public.ledgra_bill_payments where bill_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where bill_id = p_id), 0) into v_paid;
    update public.ledgra_bills set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' else 'awaiting_payment' end
    where id = p_id;
  end if;
end $$;

-- A document as it stands, for changing, with the books of its company taken first.
create function app.take_document(p_kind text, p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_company uuid;
  v jsonb;
begin
  select d.label, n.table_name, n.column_name into k from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind = p_kind;
  if k.label is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  execute format('select company_id from public.%I where id = $1', k.table_name) into v_company using p_id;
  if v_company is null then raise exception '% not found', k.label using errcode = 'PT404'; end if;
  perform app.lock_books(v_company);
  execute format('select to_jsonb(t) || jsonb_build_object(''number'', %I) from public.%I t where id = $1 for update', k.column_name, k.table_name)
  into v using p_id;
  if v is null then raise exception '% not found', k.label using errcode = 'PT404'; end if;
  return v;
end $$;

create function app.money_account(p_company_id uuid, p_where jsonb) returns uuid language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid;
begin
  if coalesce(p_where ->> 'bank_account_id', '') = '' then return nullif(p_where ->> 'account_id', ''); end if;
  select account_id into v_id from public.ledgra_bank_accounts where id = (p_where ->> 'bank_account_id')::uuid and company_id = p_company_id;
  if v_id is null then raise exception 'Bank account not found' using errcode = 'PT404'; end if;
  return v_id;
end $$;

-- The parts of one payment of an invoice or a bill. A cent too much goes to the rounding account.
create function app.payment_parts(p_kind text, d jsonb, p_amount numeric) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_due constant numeric := d ->> 'amount_due';
  v_settled constant numeric := least(p_amount, v_due);
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
begin
  if coalesce(p_amount, 0) <= 0 then
    raise exception 'Payment amount must be greater than zero' using errcode = '23514';
  elsif d ->> 'status' in ('void', 'cancelled') then
    raise exception 'Cannot apply payment to a % %', replace(d ->> 'status', 'void', 'voided'), p_kind using errcode = 'PT409';
  elsif p_kind = 'bill' and d ->> 'status' = 'draft' then
    raise exception 'Draft bills cannot be paid' using errcode = 'PT409';
  elsif p_amount > v_due + 0.01 then
    raise exception 'Payment (%) exceeds balance due (%)', to_char(p_amount, 'FM999999999999990.00'), to_char(v_due, 'FM999999999999990.00')
      using errcode = '23514';
  end if;
  return app.part(v_step, case p_kind when 'invoice' then 'receivable' else 'payable' end, v_settled, jsonb_build_object(
      'contact_id', d -> 'contact_id',
      'base', app.booked_part((d ->> 'company_id')::uuid, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_settled)))
    || app.part(v_step, 'rounding', p_amount - v_settled);
end $$;

create function app.record_payment(p_kind text, p_id uuid, p_payment jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_currency constant text := d ->> 'currency';
  v_amount constant numeric := round((p_payment ->> 'amount')::numeric, app.booked_digits(v_currency));
  v_date constant date := coalesce((p_payment ->> 'payment_date')::date, (now() at time zone 'utc')::date);
  v_account constant uuid := app.money_account(v_company, p_payment);
  v_rate constant numeric := case when d ->> 'exchange_rate' is not null then
    coalesce((p_payment ->> 'exchange_rate')::numeric, app.exchange_rate(v_company, v_currency, v_date), (d ->> 'exchange_rate')::numeric) end;
  v_parts constant jsonb := app.payment_parts(p_kind, d, v_amount);
  v_id constant uuid := gen_random_uuid();
  v_entry uuid;
begin
  if d ->> 'status' = 'draft' then
    perform app.move_document(p_kind, p_id, 'sent');
  end if;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date, 'description', format('Payment for %s %s', p_kind, d ->> 'number'),
      'reference', coalesce(nullif(p_payment ->> 'reference', ''), d ->> 'number'), 'source_type', p_kind || '_payment', 'source_id', v_id,
      'currency', v_currency, 'exchange_rate', v_rate, 'contact_id', d ->> 'contact_id'),
    v_parts || app.part(case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end, 'money', v_amount,
      jsonb_build_object('account_id', v_account)));
  perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id,
    'amount', v_amount, 'payment_date', v_date, 'payment_method', nullif(trim(p_payment ->> 'payment_method'), ''),
    'reference', nullif(trim(p_payment ->> 'reference'), ''), 'notes', nullif(trim(p_payment ->> 'notes'), ''),
    'account_id', coalesce(v_account, app.posting_account(v_company, 'clearing')), 'exchange_rate', v_rate, 'journal_entry_id', v_entry));
  perform app.settle(p_kind, p_id);
  return v_id;
end $$;

-- Pays all bills of a run, with one entry.
create function app.process_payment_run(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_payment_runs;
  l record;
  d jsonb;
  v_account uuid;
  v_parts jsonb := '[]';
  v_entry uuid;
begin
  select * into strict v from public.ledgra_payment_runs where id = p_id;
  if v.bank_account_id is null then
    raise exception 'Select the bank account to pay from' using errcode = '23514';
  end if;
  v_account := app.money_account(v.company_id, jsonb_build_object('bank_account_id', v.bank_account_id));
  for l in select * from public.ledgra_payment_run_lines where run_id = p_id order by position loop
    d := app.take_document('bill', l.bill_id);
    if d ->> 'currency' <> v.currency then
      raise exception 'Bill currency % doesn''t match run currency %', d ->> 'currency', v.currency using errcode = '23514';
    end if;
    v_parts := v_parts || app.payment_parts('bill', d, l.amount);
  end loop;
  if v_parts = '[]' then raise exception 'Add at least one bill' using errcode = '23514'; end if;
  v_entry := app.post_parts(v.company_id, jsonb_build_object('date', v.payment_date, 'description', 'Payment run ' || v.run_number,
      'reference', v.run_number, 'source_type', 'payment_run', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate),
    v_parts || app.part('supplier_paid', 'money', v.total_amount, jsonb_build_object('account_id', v_account)));
  insert into public.ledgra_bill_payments (company_id, bill_id, amount, payment_date, payment_method, reference, account_id, payment_run_id,
    exchange_rate, journal_entry_id)
  select v.company_id, bill_id, amount, v.payment_date, v.payment_method, v.run_number, v_account, p_id, v.exchange_rate, v_entry
  from public.ledgra_payment_run_lines where run_id = p_id;
  perform app.settle('bill', bill_id) from public.ledgra_payment_run_lines where run_id = p_id;
  return v_entry;
end $$;

-- What is left of a credit follows from its uses.
create function app.settle_credit(p_kind text, p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_used record;
  d jsonb := app.take_document(p_kind, p_id);
  v_total constant numeric := coalesce(d ->> 'amount', d ->> 'total');
begin
  execute format('select coalesce(sum(amount) filter (where bank_account_id is null), 0) as applied,
    coalesce(sum(amount) filter (where bank_account_id is not null), 0) as refunded from public.ledgra_credit_uses where %I = $1', p_kind || '_id')
  into v_used using p_id;
  d := jsonb_build_object('id', p_id, 'amount_applied', v_used.applied,
    'status', case when v_total - v_used.applied - v_used.refunded <= 0.005 then 'closed' else 'open' end);
  if p_kind <> 'vendor_credit' then d := d || jsonb_build_object('amount_refunded', v_used.refunded); end if;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), d);
end $$;

-- Uses a credit on a document of its contact, or pays it back from a bank account.
create function app.use_credit(p_kind text, p_id uuid, p_use jsonb) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  c jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := c ->> 'company_id';
  v_target constant text := case p_kind when 'vendor_credit' then 'bill' else 'invoice' end;
  v_is_refund constant boolean := p_use ->> 'bank_account_id' is not null;
  v_step constant text := case when v_is_refund then 'customer_credit_refunded' when p_kind = 'vendor_credit' then 'vendor_credit_applied'
    else 'customer_credit_applied' end;
  v_left constant numeric := c ->> 'amount_remaining';
  v_amount numeric := round((p_use ->> 'amount')::numeric, app.booked_digits(c ->> 'currency'));
  d jsonb;
  v_date constant date := coalesce((p_use ->> 'date')::date, (now() at time zone 'utc')::date);
  v_id constant uuid := gen_random_uuid();
  v_entry uuid;
  v_parts jsonb;
begin
  if coalesce(v_amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif c ->> 'status' <> 'open' then
    raise exception 'This credit is %.', c ->> 'status' using errcode = 'PT409';
  elsif v_amount - v_left > 0.01 then
    raise exception 'Amount exceeds available credit ($%)', to_char(v_left, 'FM999999999999990.00') using errcode = '23514';
  elsif v_is_refund and p_kind = 'vendor_credit' then
    raise exception 'A vendor credit is used on bills.' using errcode = '22023';
  end if;
  v_amount := least(v_amount, v_left);
  if not v_is_refund then
    d := app.take_document(v_target, (p_use ->> (v_target || '_id'))::uuid);
    if d ->> 'company_id' <> c ->> 'company_id' or d ->> 'contact_id' is distinct from c ->> 'contact_id' then
      raise exception 'The credit belongs to someone else.' using errcode = '23514';
    elsif d ->> 'currency' <> c ->> 'currency' then
      raise exception 'The credit is in %, the % in %.', c ->> 'currency', v_target, d ->> 'currency' using errcode = '23514';
    elsif d ->> 'status' in ('draft', 'void', 'cancelled') then
      raise exception 'This % is %.', v_target, d ->> 'status' using errcode = 'PT409';
    elsif v_amount - (d ->> 'amount_due')::numeric > 0.01 then
      raise exception 'Amount exceeds selected % balance.', v_target using errcode = '23514';
    end if;
    v_amount := least(v_amount, (d ->> 'amount_due')::numeric);
  end if;

  v_parts := app.part(v_step, 'credit', v_amount, jsonb_build_object('base', app.booked_part(v_company, (c ->> 'exchange_rate')::numeric,
      (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0), v_amount)))
    || case when v_is_refund then app.part(v_step, 'money', v_amount, jsonb_build_object('account_id', app.money_account(v_company, p_use)))
      else app.part(v_step, case v_target when 'bill' then 'payable' else 'receivable' end, v_amount,
        jsonb_build_object('base', app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_amount))) end;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date,
      'description', case when v_is_refund then 'Refund of ' || (c ->> 'number') else format('%s applied to %s', c ->> 'number', d ->> 'number') end,
      'reference', coalesce(nullif(p_use ->> 'reference', ''), c ->> 'number'), 'source_type', 'credit_use', 'source_id', v_id,
      'currency', c ->> 'currency', 'contact_id', c ->> 'contact_id', 'exchange_rate', case when c ->> 'exchange_rate' is not null then
        coalesce((p_use ->> 'exchange_rate')::numeric, app.exchange_rate(v_company, c ->> 'currency', v_date), (c ->> 'exchange_rate')::numeric) end),
    v_parts);
  perform app.write_row('ledgra_credit_uses', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id, 'amount', v_amount,
      'date', v_date, 'reference', nullif(trim(p_use ->> 'reference'), ''), 'journal_entry_id', v_entry)
    || case when v_is_refund then jsonb_build_object('bank_account_id', p_use ->> 'bank_account_id')
      else jsonb_build_object(v_target || '_id', d ->> 'id') end);
  perform app.settle_credit(p_kind, p_id);
  if not v_is_refund then perform app.settle(v_target, (d ->> 'id')::uuid); end if;
  return v_id;
end $$;

-- ---------------------------------------------------------------- from one status to the next

-- Takes a document to its next status and does what belongs to that step, all or nothing.
create function app.move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_from constant text := d ->> 'status';
  v_due constant numeric := d ->> 'amount_due';
  v_today constant date := (now() at time zone 'utc')::date;
  v jsonb := '{}';
  v_note uuid;
  v_parts jsonb;
begin
  if v_from = p_status then return; end if;
  if p_status = 'void' and p_kind <> 'payment_run' then
    if coalesce((d ->> 'amount_paid')::numeric, 0) + coalesce((d ->> 'amount_applied')::numeric, 0) + coalesce((d ->> 'amount_refunded')::numeric, 0) > 0 then
      raise exception '% is paid or used in part. Take that back first.', d ->> 'number' using errcode = 'PT409';
    end if;
    if d ->> 'journal_entry_id' is not null then
      perform app.reverse_entry((d ->> 'journal_entry_id')::uuid, (p_details ->> 'date')::date, p_details ->> 'reason');
    end if;
  end if;

  case p_kind || ' ' || p_status
  when 'invoice sent' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_invoice(p_id), 'sent_at', now()); end if;
  when 'invoice paid' then
    if v_from = 'draft' then perform app.move_document(p_kind, p_id, 'sent'); end if;
    if v_due > 0.01 then
      perform app.record_payment('invoice', p_id, jsonb_build_object('amount', v_due, 'payment_date', v_today, 'payment_method', 'manual',
        'reference', 'Marked paid') || p_details);
      return;
    end if;
    v := jsonb_build_object('paid_at', now());
  when 'bill awaiting_payment' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_bill(p_id)); end if;
  when 'credit_note open' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_credit_note(p_id)); end if;
  when 'retainer open', 'vendor_credit open' then
    if v_from = 'draft' then
      v := jsonb_build_object('journal_entry_id', app.post_parts(v_company, jsonb_build_object('date', d ->> 'issue_date',
          'description', case p_kind when 'retainer' then 'Retainer ' else 'Vendor credit ' end || (d ->> 'number'), 'reference', d ->> 'number',
          'source_type', p_kind, 'source_id', p_id, 'currency', d ->> 'currency', 'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        app.part(p_kind, 'credit', (d ->> 'amount')::numeric) || app.part(p_kind, case p_kind when 'retainer' then 'money' else 'cost' end,
          (d ->> 'amount')::numeric, jsonb_build_object('account_id', coalesce(app.money_account(v_company, p_details), (d ->> 'account_id')::uuid)))));
    end if;
  when 'delivery_note shipped' then
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id), 'ship_date', coalesce((d ->> 'ship_date')::date, v_today));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', v_today);
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1); end if;
  when 'sales_return received' then
    v := jsonb_build_object('journal_entry_id', app.receive_return(p_id), 'received_at', now());
  when 'sales_return refunded' then
    if d ->> 'refund_method' = 'credit_note' then
      v_note := app.save_document(v_company, 'credit_note', jsonb_build_object('contact_id', d -> 'contact_id', 'invoice_id', d -> 'original_invoice_id',
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'currency', d -> 'currency', 'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', v_today, 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.reverse_entry((d ->> 'journal_entry_id')::uuid, null, p_details ->> 'reason');
    delete from public.ledgra_bill_payments where payment_run_id = p_id;
    perform app.settle('bill', bill_id) from public.ledgra_payment_run_lines where run_id = p_id;
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

-- Shares out a cost over the goods of a receipt: what is still in stock is worth more, the rest was sold.
create function app.post_landed_cost(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_landed_costs;
  v_shares record;
begin
  select * into strict v from public.ledgra_landed_costs where id = p_id;
  perform app.lock_books(v.company_id);
  with received as (
    select m.*, greatest(l.quantity_on_hand, 0) as left_over,
      case v.allocation_method when 'quantity' then m.quantity_delta else m.value_delta end as weight
    from public.ledgra_stock_movements m
    join public.ledgra_stock_locations l on l.item_id = m.item_id and l.warehouse_id = m.warehouse_id
    where m.source_id = v.goods_receipt_id and m.source_type = 'grn' and m.quantity_delta > 0
  ), shared as (
    select *, round(v.amount * sum(weight) over so_far / sum(weight) over (), 2)
      - round(v.amount * (sum(weight) over so_far - weight) / sum(weight) over (), 2) as share
    from received window so_far as (order by created_at, id)
  ), split as (
    select *, round(share * least(1, left_over / quantity_delta), 2) as kept from shared
  )
  select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', 0, 'value_delta', kept,
      'account_id', v.account_id, 'description', v.description) order by created_at, id) filter (where kept > 0), '[]') as movements,
    sum(share - kept) as sold
  into v_shares from split;
  if v_shares.sold is null then
    raise exception 'Choose a posted receipt of stocked goods.' using errcode = '23514';
  end if;
  return app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', v.cost_date, 'description', concat('Landed cost', ': ' || nullif(v.description, '')),
      'source_type', 'landed_cost', 'source_id', v.id), v_shares.movements, false,
    app.part('landed_cost', 'sold', v_shares.sold) || app.part('landed_cost', 'counter', v_shares.sold, jsonb_build_object('account_id', v.account_id)));
end $$;

-- ---------------------------------------------------------------- from one paper to the next

-- The lines of a document as a further one takes them over, each for the quantity that is still open. A tax
-- that was typed goes along in proportion; the rest is worked out again.
create function app.open_lines(p_kind text, p_id uuid, p_to text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_lines jsonb;
begin
  select * into k from app.document_kinds where kind = p_kind;
  execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  return (
    select jsonb_agg(jsonb_build_object('item_id', l -> 'item_id', 'description', coalesce(nullif(trim(l ->> 'description'), ''), i.name, 'Item'),
        'quantity', o.quantity, 'unit_price', l -> 'unit_price', 'discount_percent', coalesce(l -> 'discount_percent', l -> 'discount_pct'),
        'discount_amount', round((l ->> 'discount_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, 2),
        'tax_rate_id', l -> 'tax_rate_id', 'tax_amount', round((l ->> 'tax_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, 2),
        'account_id', l -> 'account_id', 'project_id', l -> 'project_id')
      || case p_to when 'bill' then jsonb_build_object('po_line_id', l -> 'id') else '{}' end order by n)
    from jsonb_array_elements(v_lines) with ordinality x (l, n)
    left join public.ledgra_items i on i.id = (l ->> 'item_id')::uuid
    cross join lateral (select (l ->> 'quantity')::numeric - case p_kind
      -- What its delivery notes have billed isn't billed with the order again.
      when 'sales_order' then (
        select coalesce(sum(d.quantity), 0) from public.ledgra_delivery_note_lines d
        join public.ledgra_delivery_notes n on n.id = d.delivery_note_id join public.ledgra_invoices v on v.id = n.invoice_id
        where d.sales_order_line_id = (l ->> 'id')::uuid and v.status not in ('void', 'cancelled'))
      -- Goods are billed as they come; what is never received counts as it was ordered.
      when 'purchase_order' then case when i.track_inventory then greatest((l ->> 'quantity')::numeric - (l ->> 'quantity_received')::numeric, 0) else 0 end + (
        select coalesce(sum(b.quantity), 0) from public.ledgra_bill_lines b join public.ledgra_bills v on v.id = b.bill_id
        where b.po_line_id = (l ->> 'id')::uuid and v.status <> 'void')
      else 0 end as quantity) o
    where o.quantity > 0);
end $$;

-- What a delivery note's goods are billed at: the order's prices, else the items' own.
create function app.delivered_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), o.description, i.name, 'Item'),
    'quantity', l.quantity, 'unit_price', coalesce(o.unit_price, i.unit_price, 0), 'discount_percent', o.discount_pct,
    'discount_amount', round(o.discount_amount * l.quantity / o.quantity, 2), 'tax_rate_id', coalesce(o.tax_rate_id, i.tax_rate_id),
    'tax_amount', round(o.tax_amount * l.quantity / o.quantity, 2), 'account_id', o.account_id, 'project_id', o.project_id) order by l.position)
  from public.ledgra_delivery_note_lines l
  left join public.ledgra_sales_order_lines o on o.id = l.sales_order_line_id
  left join public.ledgra_items i on i.id = l.item_id
  where l.delivery_note_id = p_id and l.quantity > 0
$$;

-- Makes the next paper from one: a draft, but for the order that an estimate becomes. Both know each other
-- afterwards, and nothing becomes the same paper twice.
create function app.make_next(p_kind text, p_id uuid, p_to text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_today constant date := (now() at time zone 'utc')::date;
  v_step constant text := p_kind || ' ' || p_to;
  v_terms int;
  v_next jsonb;
  v_lines jsonb;
  v_refusal text;
  v_id uuid;
begin
  select payment_terms into v_terms from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid;
  v_lines := case when v_step = 'delivery_note invoice' then app.delivered_lines(p_id)
    when v_step = 'sales_order delivery_note' then (
      select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity - shipped_quantity,
        'sales_order_line_id', id) order by position)
      from public.ledgra_sales_order_lines where order_id = p_id and quantity > shipped_quantity and fulfillment_method = 'stock')
    else app.open_lines(p_kind, p_id, p_to) end;
  v_refusal := case
    when v_step in ('estimate invoice', 'estimate sales_order') then case
      when coalesce(d ->> 'converted_invoice_id', d ->> 'converted_sales_order_id') is not null then 'This estimate was already converted.'
      when d ->> 'status' not in ('accepted', 'sent') then 'Send the estimate first: only sent or accepted ones are converted.'
      when v_lines is null then 'This estimate has no lines.'
      when (d ->> 'expiry_date')::date < v_today then 'This estimate has expired.' end
    when v_step = 'sales_order invoice' then case
      when d ->> 'converted_invoice_id' is not null then 'Already converted'
      when d ->> 'status' = 'cancelled' then 'Cancelled orders cannot be converted'
      when not exists (select from public.ledgra_sales_order_lines where order_id = p_id) then 'Order has no lines'
      when v_lines is null then 'Everything on this order is invoiced with its delivery notes.' end
    when v_step = 'sales_order delivery_note' then case
      when d ->> 'status' = 'cancelled' then 'This order is cancelled.'
      when v_lines is null then 'Everything on this order is packed or shipped.' end
    when v_step = 'delivery_note invoice' then case
      when d ->> 'invoice_id' is not null then 'This delivery note is already invoiced.'
      when exists (
        select from public.ledgra_sales_orders o join public.ledgra_invoices v on v.id = o.converted_invoice_id
        where o.id = (d ->> 'sales_order_id')::uuid and v.status not in ('void', 'cancelled')
      ) then 'These goods were invoiced with their order.'
      when d ->> 'status' not in ('shipped', 'delivered') then 'Ship the delivery note before invoicing it.'
      when v_lines is null then 'This delivery note has no quantities to invoice.' end
    when v_step = 'purchase_order bill' then case
      when d ->> 'linked_bill_id' is not null then 'PO already has a linked bill'
      when not exists (select from public.ledgra_purchase_order_lines where po_id = p_id) then 'PO has no lines to convert'
      when d ->> 'status' = 'cancelled' then 'Cannot convert a cancelled PO'
      when d ->> 'status' = 'draft' then 'Send the PO before converting to a bill'
      when v_lines is null then 'Nothing on this PO was received that isn''t billed.' end
    else 'This can''t be made from the other.' end;
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409'; end if;

  v_next := jsonb_build_object('contact_id', d -> 'contact_id', 'notes', d -> 'notes') || case p_to
    when 'invoice' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(case when p_kind = 'delivery_note' then v_terms end, 30))
    when 'bill' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(v_terms, 30), 'purchase_order_id', p_id)
    when 'sales_order' then jsonb_build_object('issue_date', v_today, 'status', 'open', 'source_estimate_id', p_id)
    else jsonb_build_object('sales_order_id', p_id) end;
  if p_kind = 'delivery_note' then
    v_next := v_next || coalesce(
      (select jsonb_build_object('currency', currency, 'exchange_rate', exchange_rate, 'salesperson_id', salesperson_id)
       from public.ledgra_sales_orders where id = (d ->> 'sales_order_id')::uuid),
      (select jsonb_build_object('currency', currency) from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid), '{}');
  elsif p_to <> 'delivery_note' then
    v_next := v_next || jsonb_build_object('currency', d -> 'currency', 'exchange_rate', d -> 'exchange_rate', 'terms', d -> 'terms')
      || case when d ? 'salesperson_id' then jsonb_build_object('salesperson_id', d -> 'salesperson_id') else '{}' end;
  end if;
  v_id := app.save_document(v_company, p_to, v_next, v_lines);

  case v_step
  when 'estimate invoice' then
    update public.ledgra_estimates set status = 'converted', converted_invoice_id = v_id where id = p_id;
  when 'estimate sales_order' then
    update public.ledgra_estimates set status = 'accepted', converted_sales_order_id = v_id where id = p_id;
  when 'sales_order invoice' then
    update public.ledgra_sales_orders set status = 'closed', converted_invoice_id = v_id where id = p_id;
  when 'delivery_note invoice' then
    update public.ledgra_delivery_notes set invoice_id = v_id where id = p_id;
  when 'purchase_order bill' then
    update public.ledgra_purchase_orders set linked_bill_id = v_id where id = p_id;
  else null;
  end case;
  return v_id;
end $$;

-- ---------------------------------------------------------------- the same for the page

create function app.document_row(p_kind text, p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v jsonb;
begin
  execute format('select to_jsonb(t) from public.%I t where id = $1', (select table_name from app.numbered where sequence_type = p_kind)) into v using p_id;
  return v;
end $$;

-- Whoever takes a document from one status to the next needs to be allowed to post, where that posts.
create function app.require_step(p_company_id uuid, p_kind text, p_status text) returns void
language sql stable security definer set search_path = '' as $$
  select app.require_finance(p_company_id, area || case
    when kind in ('estimate', 'sales_order', 'purchase_order') or kind || ' ' || p_status = any ('{invoice viewed,invoice cancelled,invoice draft,
      delivery_note draft,delivery_note packed,delivery_note delivered,delivery_note cancelled,sales_return cancelled,payment_run cancelled}')
    then '.edit' else '.post' end)
  from app.document_kinds where kind = p_kind
$$;

-- Saves a document and, where a status is given, takes it there in the same transaction. Totals, payments and
-- links to other records are the database's to write.
create function public.ledgra_save_document(
  p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null, p_status text default null, p_details jsonb default '{}'
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb := p_document;
  v_key text;
  v_id uuid;
begin
  select * into k from app.document_kinds where kind = p_kind;
  perform app.require_finance(p_company_id, coalesce(k.area, 'sales') || '.edit');
  select key into v_key from jsonb_object_keys(p_document) key
  where key ~ '^(company_id|status|subtotal|total|.*_total|amount_.*|created_.*|updated_at|journal_.*|converted_.*|linked_.*|source_.*|sent_at|paid_at|posted_at|received_at|processed_at|exported_at|approval_status|refund_amount|refund_credit_note_id|total_amount|line_count)$'
    and not (key = 'total' and p_kind = 'credit_note') limit 1;
  if v_key is not null then
    raise exception '"%" follows from the rest of the document.', v_key using errcode = '22023';
  elsif k.kind not in ('delivery_note', 'sales_return', 'payment_run', 'goods_receipt') and coalesce(p_document ->> 'contact_id', '') = ''
    and (p_document ->> 'id' is null or p_document ? 'contact_id') then
    raise exception '% is required', case k.area when 'purchases' then 'Vendor' else 'Customer' end using errcode = '23514';
  elsif k.is_priced and p_lines = '[]' or k.is_priced and p_lines is null and p_document ->> 'id' is null and p_kind <> 'credit_note' then
    raise exception 'At least one line is required' using errcode = '23514';
  end if;
  -- A credit without lines is an amount alone.
  if p_kind = 'credit_note' and p_lines is null and v_document ? 'total' then
    if coalesce((v_document ->> 'total')::numeric, 0) <= 0 then
      raise exception 'Total must be greater than zero' using errcode = '23514';
    end if;
    v_document := v_document || jsonb_build_object('subtotal', v_document -> 'total');
  end if;
  v_id := app.save_document(p_company_id, p_kind, v_document, p_lines);
  if p_status is not null then
    perform app.require_step(p_company_id, p_kind, p_status);
    perform app.move_document(p_kind, v_id, p_status, p_details);
  end if;
  return app.document_row(p_kind, v_id);
end $$;
select app.offer('public.ledgra_save_document(uuid, text, jsonb, jsonb, text, jsonb)', 'authenticated');

create function public.ledgra_move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_step((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, p_kind, p_status);
  perform app.move_document(p_kind, p_id, p_status, p_details);
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_move_document(text, uuid, text, jsonb)', 'authenticated');

-- The next paper from a document, with one press: an estimate's invoice or sales_order, an order's
-- delivery_note or invoice, a delivery note's invoice, a purchase order's bill.
create function public.ledgra_make_next(p_kind text, p_id uuid, p_to text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, area || '.edit')
  from app.document_kinds where kind = p_kind;
  v_id := app.make_next(p_kind, p_id, p_to);
  return app.document_row(p_to, v_id);
end $$;
select app.offer('public.ledgra_make_next(text, uuid, text)', 'authenticated');

-- A payment of an invoice or a bill: amount, and where they apply payment_date, payment_method, reference, notes,
-- bank_account_id or account_id, exchange_rate. The answer is the document.
create function public.ledgra_record_payment(p_kind text, p_id uuid, p_payment jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if p_kind not in ('invoice', 'bill') then raise exception 'Only invoices and bills are paid.' using errcode = '22023'; end if;
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  perform app.record_payment(p_kind, p_id, p_payment);
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_record_payment(text, uuid, jsonb)', 'authenticated');

create function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id into v from public.ledgra_bill_payments where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id into v from public.ledgra_invoice_payments where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  perform app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_reason); end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
end $$;
select app.offer('public.ledgra_delete_payment(text, uuid, text)', 'authenticated');

-- Uses a credit_note, retainer or vendor_credit: amount with invoice_id or bill_id, or with bank_account_id to pay it back.
create function public.ledgra_use_credit(p_kind text, p_id uuid, p_use jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if p_kind not in ('credit_note', 'retainer', 'vendor_credit') then raise exception 'There are no credits called "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, case p_kind when 'vendor_credit' then 'purchases.post' else 'sales.post' end);
  perform app.use_credit(p_kind, p_id, p_use);
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_use_credit(text, uuid, jsonb)', 'authenticated');

create function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_credit_uses;
  v_kind text;
begin
  select * into v from public.ledgra_credit_uses where id = p_use_id;
  perform app.require_finance(v.company_id, case when v.vendor_credit_id is null then 'sales.post' else 'purchases.post' end);
  v_kind := case when v.vendor_credit_id is not null then 'vendor_credit' when v.retainer_id is not null then 'retainer' else 'credit_note' end;
  perform app.take_document(v_kind, coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id));
  if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_reason); end if;
  delete from public.ledgra_credit_uses where id = p_use_id;
  perform app.settle_credit(v_kind, coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id));
  if v.invoice_id is not null then perform app.settle('invoice', v.invoice_id); end if;
  if v.bill_id is not null then perform app.settle('bill', v.bill_id); end if;
end $$;
select app.offer('public.ledgra_take_back_credit(uuid, text)', 'authenticated');

-- Adds a landed cost and posts it: cost_date, amount, goods_receipt_id, and where they apply description,
-- allocation_method, bill_id, account_id.
create function public.ledgra_add_landed_cost(p_company_id uuid, p_cost jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  perform app.require_keys(p_cost, '{cost_date,amount,goods_receipt_id,description,allocation_method,bill_id,account_id}');
  v_id := app.write_row('ledgra_landed_costs', p_cost || jsonb_build_object('company_id', p_company_id));
  update public.ledgra_landed_costs set journal_entry_id = app.post_landed_cost(v_id) where id = v_id;
  return (select to_jsonb(c) from public.ledgra_landed_costs c where id = v_id);
end $$;
select app.offer('public.ledgra_add_landed_cost(uuid, jsonb)', 'authenticated');

-- How many documents stand at each status, and what they come to, by currency. Those past their due date
-- count as "overdue".
create function public.ledgra_document_stats(p_company_id uuid, p_kind text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table constant text := (select table_name from app.numbered where sequence_type = p_kind);
  v_is_due constant boolean := p_kind in ('invoice', 'bill');
  v jsonb;
begin
  perform app.require_finance(p_company_id, area || '.view') from app.document_kinds where kind = p_kind and is_priced;
  if not found then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  execute format('select coalesce(jsonb_agg(s), ''[]'') from (
    select %s as status, currency, count(*) as count, sum(total) as total, %s as due
    from public.%I where company_id = $1 group by 1, 2) s',
    case when v_is_due then 'case when status = any (''{sent,viewed,partial,awaiting_payment}'') and due_date < $2 then ''overdue'' else status end'
      else 'status' end,
    case when v_is_due then 'sum(amount_due)' else '0' end, v_table)
  into v using p_company_id, (now() at time zone 'utc')::date;
  return v;
end $$;
select app.offer('public.ledgra_document_stats(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- what the tables guard themselves

-- What was posted or sent stays; a draft may be thrown away.
create function app.keep_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.status <> 'draft' and app.has_finance_company(old.company_id) then
    raise exception 'Only drafts can be deleted. Void it instead.' using errcode = 'PT409';
  end if;
  return old;
end $$;
do $$
declare v_table text;
begin
  for v_table in select table_name from app.numbered n join app.document_kinds d on d.kind = n.sequence_type loop
    execute format('create trigger keep_document before delete on public.%I for each row execute function app.keep_document()', v_table);
    execute format('grant delete on public.%I to authenticated', v_table);
  end loop;
end $$;

-- Columns that follow from other records. What a form sends back with the rest changes nothing.
create function app.keep_columns() returns trigger language plpgsql set search_path = '' as $$
begin
  return jsonb_populate_record(new, (
    select jsonb_object_agg(name, case tg_op when 'UPDATE' then to_jsonb(old) -> name else '0' end) from unnest(tg_argv[0]::text[]) name));
end $$;
create trigger keep_balance before insert or update on public.ledgra_contacts for each row
  when (current_user = 'authenticated') execute function app.keep_columns('{outstanding_balance}');
create trigger keep_quantity before insert or update on public.ledgra_items for each row
  when (current_user = 'authenticated') execute function app.keep_columns('{quantity_on_hand}');

create function app.guard_item() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.ledgra_stock_locations where item_id = old.id and (quantity_on_hand <> 0 or value <> 0)) then return new; end if;
  if not new.track_inventory then
    raise exception '"%" is in stock, so it stays tracked.', old.name using errcode = 'PT409';
  end if;
  new.cost_price := old.cost_price;
  return new;
end $$;
create trigger guard_item before update on public.ledgra_items for each row
  when (current_user = 'authenticated' and old.track_inventory) execute function app.guard_item();

-- What a contact owes is always the sum of their open documents.
create function app.follow_balance() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_sign constant int := tg_argv[0];
  v_old numeric := 0;
  v_new numeric := 0;
begin
  if tg_op <> 'INSERT' and old.status <> 'draft' then v_old := v_sign * round(old.amount_due / coalesce(old.exchange_rate, 1), 2); end if;
  if tg_op <> 'DELETE' and new.status <> 'draft' then v_new := v_sign * round(new.amount_due / coalesce(new.exchange_rate, 1), 2); end if;
  if tg_op = 'UPDATE' and old.contact_id = new.contact_id then
    if v_old <> v_new then
      update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new - v_old where id = new.contact_id;
    end if;
    return null;
  end if;
  if v_old <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance - v_old where id = old.contact_id; end if;
  if v_new <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new where id = new.contact_id; end if;
  return null;
end $$;
create trigger follow_balance after insert or update or delete on public.ledgra_invoices for each row execute function app.follow_balance('1');
create trigger follow_balance after insert or update or delete on public.ledgra_bills for each row execute function app.follow_balance('-1');

select app.audit_finance('public.ledgra_contacts', 'contact', 'accounting', '{outstanding_balance}');
select app.audit_finance('public.ledgra_items', 'item', 'accounting', '{quantity_on_hand,cost_price}');
select app.audit_finance('public.ledgra_invoices', 'invoice');
select app.audit_finance('public.ledgra_bills', 'bill');
select app.audit_finance('public.ledgra_bank_accounts', 'bank_account', 'accounting', '{balance}');
