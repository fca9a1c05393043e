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
  goods_receipt_line_id uuid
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
select app.allow_steps('public.ledgra_vendor_credits', '{"open": ["closed", "void"], "closed": ["open"], "void": []}');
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

select app.announce('public.ledgra_contacts', 'public.ledgra_items', 'public.ledgra_invoices', 'public.ledgra_estimates',
  'public.ledgra_sales_orders', 'public.ledgra_bills', 'public.ledgra_purchase_orders', 'public.ledgra_stock_locations',
  'public.ledgra_bank_transactions', 'public.ledgra_expenses');
