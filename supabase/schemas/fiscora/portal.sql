create or replace function app.log_portal(p_company_id uuid, p_action text, p_portal_type text, p_identity_id uuid, p_metadata jsonb default '{}')
returns void language sql security definer set search_path = '' as $$
  insert into public.ledgra_portal_access_log (company_id, action, portal_type, identity_id, metadata)
  values (p_company_id, p_action, p_portal_type, p_identity_id, p_metadata)
$$;

-- What was taken back stays so, and its link ends with it, with the sessions that it opened.
create or replace function app.end_portal_access() returns trigger language plpgsql security definer set search_path = '' as $$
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

-- Invites someone and opens the portal that they are to enter. The answer is the link's id and token.
create or replace function public.ledgra_invite_to_portal(p_company_id uuid, p_invite jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_portal_invites := jsonb_populate_record(null::public.ledgra_portal_invites, p_invite);
  v_days constant int := least(greatest(coalesce((p_invite ->> 'days')::int, 14), 1), 60);
  v_link public.ledgra_portal_links;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  -- Nobody opens to others, or to an address of their own, what they may not see themselves.
  perform app.require_finance(p_company_id, case v.portal_type when 'client' then 'sales.view' when 'vendor' then 'purchases.view'
    else 'accounting.view' end);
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
select app.offer('public.ledgra_invite_to_portal(uuid,jsonb)', 'authenticated');

-- What a link's portal is like, or null where the company has closed it, or closed it to this contact.
create or replace function public.ledgra_portal_of(p_link_id uuid) returns jsonb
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
create or replace function public.ledgra_enter_portal(p_link_id uuid) returns void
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

-- Everything on the first page of someone's portal. Of an account's movements, those before the latest
-- thousand are one sum for each currency.
create or replace function public.ledgra_portal_papers(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with l as (select * from public.ledgra_portal_links where id = p_link_id),
  documents as (select d.* from l cross join app.portal_documents(l.contact_id, l.portal_type) d),
  moves as (
    select m.date, m.sort, m.what, d.number, d.currency, m.amount
    from l cross join lateral app.owed_moves(case l.portal_type when 'vendor' then 'bill' else 'invoice' end, l.company_id, null, l.contact_id) m
    join documents d on d.id = m.document_id
  ), ranked as (select *, row_number() over (order by date desc, sort desc, number desc) as n from moves),
  -- The month under way, and when its fiscal year began: what was earned and spent counts from there.
  span as (
    select date_trunc('month', now() at time zone 'utc')::date as month, (date_trunc('year', (now() at time zone 'utc') - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1))::date as year
    from public.ledgra_companies where id = (select company_id from l)
  ), held as (
    select a.code, a.name, sum(s.debit - s.credit) as rest
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month <= span.month
      and (a.account_type not in ('revenue', 'expense') or s.month >= span.year)
    group by a.id
    union all
    select null, 'Retained Earnings of Earlier Years', sum(s.debit - s.credit)
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month < span.year and a.account_type in ('revenue', 'expense')
  )
  select jsonb_build_object(
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) - 'n' order by n), '[]')
      from (select *, row_number() over (partition by kind order by date desc, number desc) as n from documents) d where n <= 1000),
    'moves', (select coalesce(jsonb_agg(to_jsonb(r) - '{n,sort}'::text[] order by n desc), '[]') from ranked r where n <= 1000),
    'before', (select coalesce(jsonb_object_agg(currency, amount), '{}') from (select currency, sum(amount) as amount from ranked where n > 1000 group by 1) b),
    'balances', case when (select portal_type from l) = 'accountant' then (
      select coalesce(jsonb_agg(jsonb_build_object('code', code, 'name', name, 'debit', greatest(rest, 0), 'credit', greatest(-rest, 0))
        order by code, name), '[]')
      from held where rest <> 0) end,
    'balance_day', (select (month + interval '1 month')::date - 1 from span), 'balance_from', (select year from span))
$$;
select app.offer('public.ledgra_portal_papers(uuid)', 'service_role');

-- One document with its lines, for whom it is. An invoice counts as viewed from then on. A bill is the
-- supplier's own paper, and what was noted on it is for the house.
create or replace function public.ledgra_portal_paper(p_link_id uuid, p_kind text, p_id uuid) returns jsonb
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
    'notes', case when v ->> 'paid_before' is null and p_kind <> 'bill' then v -> 'notes' end, 'terms', v -> 'terms');
end $$;
select app.offer('public.ledgra_portal_paper(uuid,text,uuid)', 'service_role');

-- The documents that a portal shows, and how their kinds call the same things. Drafts stay in the house.
create or replace function app.portal_documents(p_contact_id uuid, p_portal_type text)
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

-- Who has access hears of new papers.
create or replace function app.tell_portal() returns trigger language plpgsql security definer set search_path = '' as $$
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
