-- Moving over from another accounting program, and the portal in which customers and suppliers read their
-- own papers.

-- ---------------------------------------------------------------- documents from before these books

-- What came from another program is in the opening balances: it posts nothing, and only what is paid from
-- here on does. A draft is no part of them, and is sent and posted like any other.
do $$
declare v_table text;
begin
  foreach v_table in array '{ledgra_invoices,ledgra_bills}'::text[] loop
    execute format('alter table public.%I
      -- What was paid of it before; null for a document of these books.
      add column paid_before numeric check (paid_before >= 0),
      -- By what it is known when its file is imported again.
      add column import_key text,
      add constraint draft_is_new check (paid_before is null or status <> ''draft''),
      add unique (company_id, import_key)', v_table);
  end loop;
end $$;

-- What is paid of an invoice or a bill follows from its payments and the credits used on it.
create or replace function app.settle(p_kind text, p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_paid numeric;
begin
  if p_kind = 'invoice' then
    select coalesce((select sum(amount) from public.ledgra_invoice_payments where invoice_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where invoice_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_invoices where id = p_id), 0) into v_paid;
    update public.ledgra_invoices set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' when status = 'viewed' then status else 'sent' end,
      paid_at = case when total - v_paid <= 0.005 then coalesce(paid_at, now()) end
    where id = p_id;
  else
    select coalesce((select sum(amount) from public.ledgra_bill_payments where bill_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where bill_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_bills where id = p_id), 0) into v_paid;
    update public.ledgra_bills set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' else 'awaiting_payment' end
    where id = p_id;
  end if;
end $$;

-- To void a document reverses its entry, and this one's is the opening entry of everything.
create function app.keep_opening_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'opening_balance', new.company_id) is not null then
    raise exception 'This came with the opening balances. Give a credit for it instead.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_opening before update of status on public.ledgra_invoices for each row
  when (new.status = 'void' and old.status <> 'void' and old.paid_before is not null) execute function app.keep_opening_document();
create trigger keep_opening before update of status on public.ledgra_bills for each row
  when (new.status = 'void' and old.status <> 'void' and old.paid_before is not null) execute function app.keep_opening_document();

-- ---------------------------------------------------------------- importing

-- Writes an invoice or a bill as another program had it. Its amounts stay as they were: that program may have
-- rounded them in another way. Gives the reason where it is passed over.
create function app.import_document(p_company_id uuid, p_kind text, p_document jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  d record;
  v_base text;
  v_rate numeric;
  v_is_there boolean;
  v_row jsonb;
  v_id uuid;
begin
  select m.*, n.table_name, n.column_name into strict k
  from app.document_kinds m join app.numbered n on n.sequence_type = m.kind where m.kind = p_kind;
  select * into d from jsonb_to_record(p_document) d (import_key text, number text, contact_id uuid, status text, issue_date date,
    due_date date, currency text, subtotal numeric, tax_total numeric, total numeric, amount_paid numeric, notes text, lines jsonb);
  execute format('select exists (select from public.%1$I where company_id = $1 and (import_key = $2
      or %2$I = $3 and (%3$L = ''invoice'' or contact_id is not distinct from $4)))', k.table_name, k.column_name, p_kind)
  into v_is_there using p_company_id, d.import_key, d.number, d.contact_id;
  if v_is_there then return p_kind || ' already exists'; end if;

  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;
  if d.currency <> v_base then
    v_rate := app.exchange_rate(p_company_id, d.currency, d.issue_date);
    if v_rate is null and d.status not in ('draft', 'void') then
      raise exception 'no exchange rate for % on % is known. Add one under Multi-currency, then import the file again.',
        d.currency, d.issue_date using errcode = '23514';
    end if;
  end if;
  if d.subtotal + d.tax_total <> d.total or d.subtotal <> (select coalesce(sum((l ->> 'amount')::numeric), 0) from jsonb_array_elements(d.lines) l) then
    raise exception 'its lines don''t come to its total.' using errcode = '23514';
  end if;

  v_row := jsonb_build_object('company_id', p_company_id, 'import_key', d.import_key, 'contact_id', d.contact_id, 'status', d.status,
    'issue_date', d.issue_date, 'due_date', d.due_date, 'currency', d.currency, 'exchange_rate', v_rate, 'notes', d.notes,
    'subtotal', d.subtotal, 'tax_total', d.tax_total, 'total', d.total,
    k.column_name, coalesce(nullif(d.number, ''), app.next_number(p_company_id, p_kind, k.prefix)));
  if d.status <> 'draft' then
    v_row := v_row || jsonb_build_object('amount_paid', d.amount_paid, 'paid_before', d.amount_paid);
  end if;
  v_id := app.write_row(k.table_name, v_row);
  execute format('insert into public.%I (company_id, %I, position, description, quantity, unit_price, amount, tax_amount, account_id)
    select $1, $2, n - 1, l.description, l.quantity, l.unit_price, l.amount, l.tax_amount, l.account_id
    from jsonb_array_elements($3) with ordinality x (line, n)
    cross join lateral jsonb_to_record(x.line) l (description text, quantity numeric, unit_price numeric, amount numeric,
      tax_amount numeric, account_id uuid)', k.lines_table, k.parent_column) using p_company_id, v_id, d.lines;
  -- Who was known as a supplier alone buys too, and the other way round.
  update public.ledgra_contacts set contact_type = 'both' where id = d.contact_id and company_id = p_company_id
    and contact_type = case p_kind when 'invoice' then 'vendor' else 'customer' end;
  return null;
end $$;

-- Writes an entry that another program had posted, or all opening balances as one. Both only once.
create function app.import_entry(p_company_id uuid, p_kind text, p_entry jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_type constant text := case p_kind when 'opening' then 'opening_balance' else 'migration' end;
  v_step constant text := coalesce(p_entry ->> 'import_key', '');
begin
  if app.entry_of(p_company_id, v_type, p_company_id, v_step) is not null then
    return case p_kind when 'opening' then 'opening balances stand already' else 'entry already exists' end;
  end if;
  perform app.post_entry(p_company_id, jsonb_build_object('source_type', v_type, 'source_id', p_company_id, 'source_step', v_step)
    || p_entry - '{import_key,lines}'::text[], p_entry -> 'lines');
  return null;
end $$;

-- Writes a person, a firm, an account or an item that is not there yet.
create function app.import_record(p_company_id uuid, p_kind text, p_record jsonb) returns text
language plpgsql security definer set search_path = '' as $$
begin
  case p_kind
  when 'accounts' then
    insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, description)
    select p_company_id, nullif(trim(code), ''), name, account_type, sub_type, description
    from jsonb_to_record(p_record) r (code text, name text, account_type text, sub_type text, description text)
    where not exists (select from public.ledgra_accounts a where a.company_id = p_company_id and case when trim(r.code) <> ''
      then lower(trim(a.code)) = lower(trim(r.code)) else lower(trim(a.name)) = lower(trim(r.name)) end);
  when 'contacts' then
    insert into public.ledgra_contacts (company_id, name, contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes)
    select p_company_id, trim(name), contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes
    from jsonb_to_record(p_record) r (name text, contact_type text, email text, phone text, company_name text, tax_id text,
      payment_terms integer, currency text, notes text)
    where not exists (select from public.ledgra_contacts c where c.company_id = p_company_id and lower(c.name) = lower(trim(r.name)));
  else
    insert into public.ledgra_items (company_id, name, sku, description, item_type, unit_price, cost_price)
    select p_company_id, trim(name), sku, description, item_type, unit_price, cost_price
    from jsonb_to_record(p_record) r (name text, sku text, description text, item_type text, unit_price numeric, cost_price numeric)
    where not exists (select from public.ledgra_items i where i.company_id = p_company_id and lower(i.name) = lower(trim(r.name)));
  end case;
  return case when found then null else 'already exists' end;
end $$;

-- Writes records of one kind (accounts, contacts, items, invoices, bills, journals, opening). Each is written
-- whole or not at all, and one that fails holds up none of the others. The answer has an object for each:
-- {} for what was written, else with "skipped" or "failed" and the reason.
create function public.ledgra_import_records(p_company_id uuid, p_kind text, p_records jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_right constant text := '{"accounts": "accounting.edit", "contacts": "sales.edit", "items": "sales.edit", "invoices": "sales.post",
    "bills": "purchases.post", "journals": "accounting.post", "opening": "accounting.post"}'::jsonb ->> p_kind;
  v_record jsonb;
  v_skipped text;
  v_outcomes jsonb[] := '{}';
begin
  if v_right is null then raise exception 'There is no import of "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance(p_company_id, v_right);
  if jsonb_array_length(p_records) > 1000 then
    raise exception 'At most 1,000 records are imported at a time.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  for v_record in select value from jsonb_array_elements(p_records) loop
    begin
      v_skipped := case
        when p_kind in ('invoices', 'bills') then app.import_document(p_company_id, rtrim(p_kind, 's'), v_record)
        when p_kind in ('journals', 'opening') then app.import_entry(p_company_id, p_kind, v_record)
        else app.import_record(p_company_id, p_kind, v_record) end;
      v_outcomes := v_outcomes || case when v_skipped is null then '{}'::jsonb else jsonb_build_object('skipped', v_skipped) end;
    exception when others then
      v_outcomes := v_outcomes || jsonb_build_object('failed', sqlerrm);
    end;
  end loop;
  return to_jsonb(v_outcomes);
end $$;
select app.offer('public.ledgra_import_records(uuid, text, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- the portal

-- How long a code works is the portal's own to say.
drop function public.note_outside_code(uuid, text, text);
create function public.note_outside_code(p_link_id uuid, p_email text, p_digest text, p_minutes int default 10) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.outside_tries where link_id = p_link_id and purpose = 'code'
      and count >= 5 and last_at >= now() - interval '15 minutes'
  ) or not public.count_outside_try(p_link_id, 'mail') then return false; end if;
  delete from public.outside_codes where expires_at <= now();
  delete from public.outside_sessions where expires_at <= now();
  insert into public.outside_codes (link_id, email, digest, expires_at)
  values (p_link_id, p_email, p_digest, now() + make_interval(mins => p_minutes))
  on conflict (link_id, email) do update set digest = excluded.digest, expires_at = excluded.expires_at;
  return true;
end $$;
select app.offer('public.note_outside_code(uuid, text, text, integer)', 'service_role');

create table public.ledgra_portal_settings (
  like app.finance_record including all,
  client_portal_enabled boolean not null default false,
  vendor_portal_enabled boolean not null default false,
  accountant_access_enabled boolean not null default false,
  support_email text,
  custom_message text check (length(custom_message) <= 2000),
  default_locale text not null default 'en' check (default_locale in ('en', 'ar', 'fr', 'es')),
  session_ttl_hours integer not null default 12 check (session_ttl_hours between 1 and 168),
  otp_ttl_minutes integer not null default 10 check (otp_ttl_minutes between 1 and 60),
  require_ip_binding boolean not null default false,
  notify_team_emails text[] not null default '{}',
  notify_on_estimate_response boolean not null default true,
  notify_on_payment_notification boolean not null default true,
  notify_on_bill_submitted boolean not null default true,
  notify_on_po_acknowledged boolean not null default true,
  notify_on_comment boolean not null default true,
  notify_on_file_upload boolean not null default false,
  notify_portal_user_on_new_invoice boolean not null default true,
  notify_portal_user_on_new_estimate boolean not null default true,
  unique (company_id)
);
select app.tie_finance('public.ledgra_portal_settings');
select app.protect_finance('public.ledgra_portal_settings', 'settings.view', 'settings.edit');

create table public.ledgra_portal_invites (
  like app.finance_record including all,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  portal_type text not null check (portal_type in ('client', 'vendor', 'accountant')),
  -- Whose papers it opens; an accountant reads the books.
  contact_id uuid check ((contact_id is null) = (portal_type = 'accountant')),
  accountant_scope text,
  expires_at timestamptz not null,
  accepted_at timestamptz,
  revoked_at timestamptz
);

-- Who came by an invitation, and may come again.
create table public.ledgra_portal_identities (
  like app.finance_record including all,
  email text not null,
  display_name text,
  portal_type text not null,
  contact_id uuid,
  status text not null default 'active' check (status in ('active', 'revoked')),
  last_login_at timestamptz,
  revoked_at timestamptz
);

-- The address that an invitation mails. It stays the way in for whoever accepted it.
create table public.ledgra_portal_links (
  like app.finance_record including all,
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  email text not null,
  portal_type text not null,
  contact_id uuid,
  invite_id uuid not null unique,
  identity_id uuid,
  is_active boolean not null default true,
  expires_at timestamptz
);

create table public.ledgra_portal_access_log (
  like app.finance_record including all,
  action text not null,
  portal_type text,
  identity_id uuid,
  metadata jsonb not null default '{}' check (jsonb_typeof(metadata) = 'object')
);

do $$
declare v_table text;
begin
  foreach v_table in array '{invites,identities,links,access_log}'::text[] loop
    perform app.tie_finance(('public.ledgra_portal_' || v_table)::regclass);
    perform app.protect_finance(('public.ledgra_portal_' || v_table)::regclass,
      case v_table when 'links' then 'settings.edit' else 'settings.view' end, 'settings.edit');
    perform app.only_read(('public.ledgra_portal_' || v_table)::regclass);
    -- A contact that goes takes its way in along.
    if v_table <> 'access_log' then
      execute format('alter table public.ledgra_portal_%s add foreign key (contact_id, company_id)
        references public.ledgra_contacts (id, company_id) on delete cascade', v_table);
      execute format('create index on public.ledgra_portal_%s (contact_id)', v_table);
    end if;
  end loop;
end $$;
alter table public.ledgra_portal_links
  add foreign key (invite_id, company_id) references public.ledgra_portal_invites (id, company_id) on delete cascade,
  add foreign key (identity_id, company_id) references public.ledgra_portal_identities (id, company_id) on delete cascade;
create index on public.ledgra_portal_links (identity_id);
create unique index one_identity on public.ledgra_portal_identities (company_id, email, portal_type, contact_id) where status = 'active';
select app.open_outside('public.ledgra_portal_links', 'finance');
-- People take access back, and nothing else of these.
grant update (revoked_at) on public.ledgra_portal_invites to authenticated;
grant update (status, revoked_at) on public.ledgra_portal_identities to authenticated;
select app.audit_finance('public.ledgra_portal_invites', 'portal_invite', 'access');
select app.audit_finance('public.ledgra_portal_identities', 'portal_identity', 'access', '{last_login_at}');

create function app.log_portal(p_company_id uuid, p_action text, p_portal_type text, p_identity_id uuid, p_metadata jsonb default '{}')
returns void language sql security definer set search_path = '' as $$
  insert into public.ledgra_portal_access_log (company_id, action, portal_type, identity_id, metadata)
  values (p_company_id, p_action, p_portal_type, p_identity_id, p_metadata)
$$;

-- What was taken back stays so, and its link ends with it, with the sessions that it opened.
create function app.end_portal_access() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.revoked_at is not null then return old; end if;
  if tg_table_name = 'ledgra_portal_identities' then
    if new.status <> 'revoked' then return old; end if;
    update public.ledgra_portal_links set is_active = false where identity_id = new.id;
  else
    update public.ledgra_portal_links set is_active = false where invite_id = new.id and identity_id is null;
  end if;
  new.revoked_at := now();
  perform app.log_portal(new.company_id, case tg_table_name when 'ledgra_portal_identities' then 'access_revoked' else 'invite_revoked' end,
    new.portal_type, case tg_table_name when 'ledgra_portal_identities' then new.id end, jsonb_build_object('email', new.email));
  return new;
end $$;
create trigger end_access before update of revoked_at on public.ledgra_portal_invites for each row
  when (new.revoked_at is distinct from old.revoked_at) execute function app.end_portal_access();
create trigger end_access before update of status, revoked_at on public.ledgra_portal_identities for each row
  when (new.revoked_at is distinct from old.revoked_at or new.status <> old.status) execute function app.end_portal_access();

-- Invites someone and opens the portal that they are to enter. The answer is the link's id and token.
create function public.ledgra_invite_to_portal(p_company_id uuid, p_invite jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_portal_invites := jsonb_populate_record(null::public.ledgra_portal_invites, p_invite);
  v_days constant int := least(greatest(coalesce((p_invite ->> 'days')::int, 14), 1), 60);
  v_link public.ledgra_portal_links;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  v.email := lower(trim(v.email));
  if v.contact_id is not null and not exists (select from public.ledgra_contacts where id = v.contact_id and company_id = p_company_id) then
    raise exception 'Contact not found' using errcode = 'PT404';
  end if;
  -- One link for one person: an older invitation that still waits gives way to this one.
  update public.ledgra_portal_invites set revoked_at = now()
  where company_id = p_company_id and email = v.email and portal_type = v.portal_type
    and contact_id is not distinct from v.contact_id and accepted_at is null and revoked_at is null;
  insert into public.ledgra_portal_invites (company_id, email, portal_type, contact_id, accountant_scope, expires_at)
  values (p_company_id, v.email, v.portal_type, v.contact_id, nullif(trim(v.accountant_scope), ''), now() + make_interval(days => v_days))
  returning * into v;
  insert into public.ledgra_portal_links (company_id, email, portal_type, contact_id, invite_id, expires_at)
  values (p_company_id, v.email, v.portal_type, v.contact_id, v.id, v.expires_at) returning * into v_link;
  insert into public.ledgra_portal_settings as s (company_id, client_portal_enabled, vendor_portal_enabled, accountant_access_enabled)
  values (p_company_id, v.portal_type = 'client', v.portal_type = 'vendor', v.portal_type = 'accountant')
  on conflict (company_id) do update set client_portal_enabled = s.client_portal_enabled or excluded.client_portal_enabled,
    vendor_portal_enabled = s.vendor_portal_enabled or excluded.vendor_portal_enabled,
    accountant_access_enabled = s.accountant_access_enabled or excluded.accountant_access_enabled;
  if v.portal_type = 'client' then
    update public.ledgra_contacts set enable_portal = true where id = v.contact_id and not enable_portal;
  end if;
  perform app.log_portal(p_company_id, 'invited', v.portal_type, null, jsonb_build_object('email', v.email));
  return jsonb_build_object('id', v_link.id, 'token', v_link.token);
end $$;
select app.offer('public.ledgra_invite_to_portal(uuid, jsonb)', 'authenticated');

-- What a link's portal is like, or null where the company has closed it, or closed it to this contact.
create function public.ledgra_portal_of(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'company', jsonb_build_object('name', coalesce(nullif(c.legal_name, ''), c.name), 'tax_id', c.tax_id, 'address', c.address,
      'currency', c.base_currency, 'logo_url', c.logo_url, 'workspace_id', c.workspace_id, 'locale', c.settings -> 'locale',
      'accent', c.settings #>> '{invoice_design,accentColor}'),
    'contact', case when k.id is not null then jsonb_build_object('name', coalesce(nullif(k.display_name, ''), k.name),
      'tax_id', k.tax_id, 'address', k.billing_address) end,
    'portal_type', l.portal_type, 'support_email', s.support_email, 'message', s.custom_message,
    'session_hours', s.session_ttl_hours, 'code_minutes', s.otp_ttl_minutes, 'is_bound', s.require_ip_binding)
  from public.ledgra_portal_links l
  join public.ledgra_companies c on c.id = l.company_id
  join public.ledgra_portal_settings s on s.company_id = l.company_id
  left join public.ledgra_contacts k on k.id = l.contact_id
  where l.id = p_link_id and case l.portal_type
    when 'client' then s.client_portal_enabled and k.enable_portal
    when 'vendor' then s.vendor_portal_enabled else s.accountant_access_enabled end
$$;
select app.offer('public.ledgra_portal_of(uuid)', 'service_role');

-- Whoever proved the address is in: the first time this accepts the invitation, and the link stays theirs.
create function public.ledgra_enter_portal(p_link_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id and is_active for update;
  if l.identity_id is null then
    select id into l.identity_id from public.ledgra_portal_identities where company_id = l.company_id and email = l.email
      and portal_type = l.portal_type and contact_id is not distinct from l.contact_id and status = 'active';
    if l.identity_id is null then
      insert into public.ledgra_portal_identities (company_id, email, display_name, portal_type, contact_id)
      values (l.company_id, l.email, (select name from public.ledgra_contacts where id = l.contact_id), l.portal_type, l.contact_id)
      returning id into l.identity_id;
    end if;
    update public.ledgra_portal_links set identity_id = l.identity_id, expires_at = null where id = l.id;
    update public.ledgra_portal_invites set accepted_at = now() where id = l.invite_id;
    perform app.log_portal(l.company_id, 'accepted', l.portal_type, l.identity_id);
  end if;
  update public.ledgra_portal_identities set last_login_at = now() where id = l.identity_id;
  perform app.log_portal(l.company_id, 'signed_in', l.portal_type, l.identity_id);
end $$;
select app.offer('public.ledgra_enter_portal(uuid)', 'service_role');

-- The documents that a portal shows, and how their kinds call the same things. Drafts stay in the house.
create function app.portal_documents(p_contact_id uuid, p_portal_type text)
returns table (kind text, id uuid, number text, status text, date date, due date, currency text, total numeric, open numeric)
language sql stable security definer set search_path = '' as $$
  select 'invoice', id, invoice_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_invoices
  where p_portal_type = 'client' and contact_id = p_contact_id and status not in ('draft', 'cancelled', 'void')
  union all
  select 'estimate', id, estimate_number, status, issue_date, expiry_date, currency, total, 0 from public.ledgra_estimates
  where p_portal_type = 'client' and contact_id = p_contact_id and status <> 'draft'
  union all
  select 'bill', id, bill_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_bills
  where p_portal_type = 'vendor' and contact_id = p_contact_id and status not in ('draft', 'void')
  union all
  select 'purchase_order', id, po_number, status, order_date, expected_date, currency, total, 0 from public.ledgra_purchase_orders
  where p_portal_type = 'vendor' and contact_id = p_contact_id and status not in ('draft', 'cancelled')
$$;

-- Everything on the first page of someone's portal. Of an account's movements, those before the latest
-- thousand are one sum for each currency.
create function public.ledgra_portal_papers(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with l as (select * from public.ledgra_portal_links where id = p_link_id),
  documents as (select d.* from l cross join app.portal_documents(l.contact_id, l.portal_type) d),
  moves as (
    select d.date, 0 as sort, d.kind as what, d.number, d.currency, d.total as amount from documents d where d.kind in ('invoice', 'bill')
    union all
    select i.issue_date, 1, 'paid_before', i.invoice_number, i.currency, -i.paid_before
    from public.ledgra_invoices i join documents d on d.id = i.id where i.paid_before > 0
    union all
    select b.issue_date, 1, 'paid_before', b.bill_number, b.currency, -b.paid_before
    from public.ledgra_bills b join documents d on d.id = b.id where b.paid_before > 0
    union all
    select p.payment_date, 2, 'payment', d.number, d.currency, -p.amount from public.ledgra_invoice_payments p join documents d on d.id = p.invoice_id
    union all
    select p.payment_date, 2, 'payment', d.number, d.currency, -p.amount from public.ledgra_bill_payments p join documents d on d.id = p.bill_id
    union all
    select u.date, 2, 'credit', d.number, d.currency, -u.amount
    from public.ledgra_credit_uses u join documents d on d.id = coalesce(u.invoice_id, u.bill_id)
  ), ranked as (select *, row_number() over (order by date desc, sort desc, number desc) as n from moves)
  select jsonb_build_object(
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) - 'n' order by n), '[]')
      from (select *, row_number() over (partition by kind order by date desc, number desc) as n from documents) d where n <= 1000),
    'moves', (select coalesce(jsonb_agg(to_jsonb(r) - '{n,sort}'::text[] order by n desc), '[]') from ranked r where n <= 1000),
    'before', (select coalesce(jsonb_object_agg(currency, amount), '{}') from (select currency, sum(amount) as amount from ranked where n > 1000 group by 1) b),
    'balances', case when (select portal_type from l) = 'accountant' then (
      select coalesce(jsonb_agg(jsonb_build_object('code', a.code, 'name', a.name, 'debit', greatest(s.rest, 0), 'credit', greatest(-s.rest, 0))
        order by a.code, a.name), '[]')
      from (select account_id, sum(debit - credit) as rest from public.ledgra_monthly_sums where company_id = (select company_id from l) group by 1) s
      join public.ledgra_accounts a on a.id = s.account_id where s.rest <> 0) end)
$$;
select app.offer('public.ledgra_portal_papers(uuid)', 'service_role');

-- One document with its lines, for whom it is. An invoice counts as viewed from then on.
create function public.ledgra_portal_paper(p_link_id uuid, p_kind text, p_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  d record;
  k app.document_kinds;
  v jsonb;
  v_lines jsonb;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id;
  select * into d from app.portal_documents(l.contact_id, l.portal_type) x where x.kind = p_kind and x.id = p_id;
  if d.id is null then return null; end if;
  if p_kind = 'invoice' and d.status = 'sent' then perform app.move_document('invoice', p_id, 'viewed'); end if;
  select * into k from app.document_kinds where kind = p_kind;
  v := app.document_row(p_kind, p_id);
  execute format('select coalesce(jsonb_agg(jsonb_build_object(''description'', description, ''quantity'', quantity, ''unit_price'', unit_price,
      ''discount'', discount_amount, ''tax'', tax_amount, ''amount'', amount) order by position), ''[]'')
    from public.%I where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  perform app.log_portal(l.company_id, 'viewed', l.portal_type, l.identity_id, jsonb_build_object('document', p_kind, 'number', d.number));
  return to_jsonb(d) || jsonb_build_object('lines', v_lines, 'subtotal', v -> 'subtotal', 'tax_total', v -> 'tax_total',
    'notes', case when v ->> 'paid_before' is null then v -> 'notes' end, 'terms', v -> 'terms');
end $$;
select app.offer('public.ledgra_portal_paper(uuid, text, uuid)', 'service_role');

-- A customer's answer to an estimate that waits for one. False where it no longer does.
create function public.ledgra_answer_estimate(p_link_id uuid, p_id uuid, p_answer text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  v public.ledgra_estimates;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id and portal_type = 'client';
  if p_answer not in ('accepted', 'declined') then raise exception 'An estimate is accepted or declined.' using errcode = '22023'; end if;
  perform app.lock_books(l.company_id);
  select * into v from public.ledgra_estimates where id = p_id and contact_id = l.contact_id for update;
  if v.status is distinct from 'sent' or v.expiry_date < (now() at time zone 'utc')::date then return false; end if;
  perform app.move_document('estimate', p_id, p_answer);
  perform app.log_portal(l.company_id, 'estimate_' || p_answer, l.portal_type, l.identity_id, jsonb_build_object('number', v.estimate_number));
  perform public.schedule_work('fiscora-portal-answer', jsonb_build_object('to', address,
    'number', v.estimate_number, 'answer', p_answer, 'name', (select name from public.ledgra_contacts where id = l.contact_id)))
  from public.ledgra_portal_settings s cross join unnest(s.notify_team_emails) address
  where s.company_id = l.company_id and s.notify_on_estimate_response;
  return true;
end $$;
select app.offer('public.ledgra_answer_estimate(uuid, uuid, text)', 'service_role');

-- Who has access hears of new papers.
create function app.tell_portal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_kind constant text := tg_argv[0];
begin
  perform public.schedule_work('fiscora-portal-paper', jsonb_build_object('link_id', l.id, 'kind', v_kind,
      'number', to_jsonb(new) ->> (v_kind || '_number')), now(), v_kind || ' ' || new.id || ' ' || l.id)
  from public.ledgra_portal_links l
  join public.ledgra_portal_settings s on s.company_id = l.company_id
  where l.contact_id = new.contact_id and l.portal_type = 'client' and l.is_active and l.identity_id is not null
    and case v_kind when 'invoice' then s.notify_portal_user_on_new_invoice else s.notify_portal_user_on_new_estimate end;
  return null;
end $$;
create trigger tell_portal after update of status on public.ledgra_invoices for each row
  when (old.status = 'draft' and new.status = 'sent') execute function app.tell_portal('invoice');
create trigger tell_portal after update of status on public.ledgra_estimates for each row
  when (old.status = 'draft' and new.status = 'sent') execute function app.tell_portal('estimate');
