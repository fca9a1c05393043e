-- Who wrote to whom today outlives the workspace it was written from: one after the other could be set up, used and
-- deleted. "writer" is a workspace, or all young ones of an account.
drop table app.people_reached;
create table app.people_reached (
  writer text not null,
  day date not null,
  address text not null,
  primary key (writer, day, address)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_young_for constant int := case when v_age < interval '2 days' then 2 when v_age < interval '7 days' then 7 when v_age < interval '30 days' then 30 end;
  v_writer constant text := coalesce(
    (select created_by from public.workspaces where id = p_workspace_id) || ' within days ' || v_young_for, p_workspace_id::text);
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason using errcode = 'PT429', detail = 'throttled';
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > coalesce(p_per_day, case v_young_for when 2 then 50 when 7 then 200 when 30 then 1000 else 10000 end)
  then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.what_is_bought(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(to_jsonb(l) order by position) from (
    select position, item_id, description, quantity, unit_price, account_id from public.ledgra_bill_lines where bill_id = p_id
    union all
    select position, item_id, description, quantity, unit_price, account_id from public.ledgra_purchase_order_lines where po_id = p_id) l
$$;

create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = p_company_id);
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  -- Who closes a period, or approves large entries, isn't passed by whoever sets the policy for it.
  if exists (
    select from unnest('{period_lock_strength,period_lock_override_roles,approval_enabled,approval_required_over,
      auto_post_threshold,opening_balances_locked}'::text[]) key
    where p_patch ? 'accounting_policy' and app.setting('fiscora', p_patch, 'accounting_policy', key)
      is distinct from app.setting('fiscora', v_settings, 'accounting_policy', key))
  then
    perform app.require_finance(p_company_id, 'accounting.approve');
  end if;
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key))
      || app.changed_settings(v_settings, v_company.settings));
  return v_company;
end $$;

select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    p_total / lately.untouched, case when lately.untouched is null and set_rate.rate is null then p_total end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (select c.settings #> array['fx', 'manual_rates', p_currency] as rate) set_rate
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      (array_agg(rate order by rate_date desc, rate) filter (where company_id is null or updated_at < now() - interval '1 day'))[1] as untouched
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

create or replace function app.may_use_company_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.workspace_id::text = split_part(path, '/', 1) and c.id::text = split_part(path, '/', 4)
        and c.id = any (app.my_finance_companies(case when p_write then 'settings.edit' end))))
$$;

create or replace function app.keep_paid_contact() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_contact_bank_details where id = old.id) then perform app.require_finance(old.company_id, 'purchases.edit'); end if;
  return old;
end $$;

create or replace function app.keep_on_payroll() returns trigger language plpgsql set search_path = '' as $$
begin
  if app.is_on_payroll(old.id) and not old.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception '% is on the payroll. Whoever looks after pay can delete this record.', old.first_name using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.lock_books(p_company_id);
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = auth.uid()) then
    p_expense := p_expense || jsonb_build_object('id', p_expense -> 'new_id');
  end if;
  perform app.require_keys(p_expense, '{id,new_id,date,amount,tax_amount,currency,exchange_rate,description,category_account_id,'
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations}');
  if p_expense ->> 'id' is not null then
    v_old := app.expense_for_change((p_expense ->> 'id')::uuid);
    if v_old.company_id <> p_company_id then raise exception 'Expense not found' using errcode = 'PT404'; end if;
    if v_old.submitted_by is distinct from auth.uid() and not v_old.id = any (app.my_documents_to_approve())
      and not p_company_id = any (app.my_finance_companies('purchases.edit') || app.my_finance_companies('expenses.approve')) then
      raise exception 'You may only change your own expenses.' using errcode = '42501';
    elsif v_old.status not in ('pending', 'rejected') then
      raise exception 'This expense is %, so it stays as it is. Reject it to have it changed.', v_old.status using errcode = 'PT409';
    end if;
  else
    v_old.id := coalesce((p_expense ->> 'new_id')::uuid, gen_random_uuid());
    v_old.company_id := p_company_id;
    v_old.created_by := auth.uid();
    v_old.created_at := clock_timestamp();
    v_old.submitted_by := auth.uid();
    v_old.status := 'pending';
    v_old.tax_amount := 0;
    v_old.currency := v_base;
    v_old.is_billable := false;
    v_old.payment_source := 'personal_card';
    v_old.policy_violations := '[]';
  end if;
  v := jsonb_populate_record(v_old, p_expense);
  v.updated_at := now();
  v.description := trim(v.description);
  v.currency := upper(v.currency);
  v.amount := round(v.amount, app.booked_digits(v.currency));
  v.tax_amount := round(coalesce(v.tax_amount, 0), app.booked_digits(v.currency));
  if v.currency = v_base then v.exchange_rate := null; end if;
  if v.date is null or v.date not between '1900-01-01' and '2999-12-31' then
    raise exception 'Enter the date of the expense' using errcode = '23514';
  elsif not coalesce(v.amount > 0, false) then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif coalesce(v.description, '') = '' then
    raise exception 'Description is required' using errcode = '23514';
  elsif v.tax_amount > v.amount then
    raise exception 'Tax amount cannot exceed total amount' using errcode = '23514';
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from auth.uid() then
    v.status := 'pending';
    v.rejected_reason := null;
    v.submitted_at := case when v_old.status = 'pending' then coalesce(v_old.submitted_at, now()) else now() end;
  end if;

  insert into public.ledgra_expenses select v.* on conflict (id) do update set
    date = excluded.date, amount = excluded.amount, tax_amount = excluded.tax_amount, currency = excluded.currency,
    exchange_rate = excluded.exchange_rate, description = excluded.description, category_account_id = excluded.category_account_id,
    payment_account_id = excluded.payment_account_id, contact_id = excluded.contact_id, notes = excluded.notes,
    is_billable = excluded.is_billable, project_id = excluded.project_id, status = excluded.status, submitted_at = excluded.submitted_at,
    rejected_reason = excluded.rejected_reason, receipt_url = excluded.receipt_url, receipt_hash = excluded.receipt_hash,
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations
    -- Someone else's expense isn't written over by a new one that claims its id.
    where p_expense ->> 'id' is not null
  returning * into v;
  if v.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;

  -- What was agreed to is this amount, of this kind.
  if (v.amount, v.currency, v.exchange_rate, v.payment_source) is distinct from
    (v_old.amount, v_old.currency, v_old.exchange_rate, v_old.payment_source) or v.status <> v_old.status
  then
    perform app.end_requests(v.id);
  end if;
  if v.status = 'pending' and v.submitted_at is not null then
    perform app.put_up(p_company_id, 'expense', v.id, app.expense_worth(v), v.submitted_by);
    -- Where a rule names someone, the request tells of itself.
    if (v_old.status <> 'pending' or v_old.submitted_at is null)
      and not exists (select from public.ledgra_approval_requests where document_id = v.id and status = 'pending')
    then
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id, 'place', 'expenses',
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function app.withdraw_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.ledgra_members f using public.ledgra_companies c
  where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id is null and f.email = old.email;
  return null;
end $$;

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

create or replace function app.guard_recurring_journal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_modest_lines(jsonb_array_length(app.list(new.lines)));
  -- A schedule that posts does so in its writer's name, also when nobody looks.
  if new.auto_post and auth.uid() is not null then perform app.require_finance(new.company_id, 'accounting.post'); end if;
  if tg_op = 'INSERT' or new.next_run_date <> old.next_run_date and new.generated_count = old.generated_count then
    new.anchor_day := extract(day from new.next_run_date);
  elsif new.is_active and not old.is_active and new.next_run_date = (
    select date from public.ledgra_journal_entries where id = new.last_journal_id
  ) then
    -- One that has ended names the day of its last entry, which is booked.
    new.next_run_date := app.next_run_date(new.next_run_date, new.frequency, new.interval_count, new.anchor_day);
  end if;
  if new.is_active and (new.next_run_date > new.end_date or new.generated_count >= new.end_after_count) then
    raise exception 'This schedule ends before its next entry. Give it a later end.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.guard_recurring_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_modest_lines(jsonb_array_length(app.list(new.template_data -> 'lines')));
  -- What it sends is posted in its writer's name, also when nobody looks.
  if new.auto_send and auth.uid() is not null then
    perform app.require_finance(new.company_id, case new.source_type when 'bill' then 'purchases.post' else 'sales.post' end);
  end if;
  if tg_op = 'INSERT' or new.next_date <> old.next_date and new.made_count = old.made_count then
    new.anchor_day := extract(day from new.next_date);
  end if;
  return new;
end $$;

create or replace function app.save_document(p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null) returns uuid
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
  v_bought jsonb;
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
        v_row := v_row || jsonb_build_object('exchange_rate', app.exchange_rate(p_company_id, v_row ->> 'currency',
          coalesce(v_row ->> 'issue_date', v_row ->> 'return_date', v_old ->> 'issue_date', current_date::text)::date));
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
    v_bought := app.what_is_bought(v_id);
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
    -- Whoever agreed to chairs didn't agree to a holiday at the same price.
    if v_bought <> app.what_is_bought(v_id) then perform app.end_requests(v_id); end if;
  end if;

  if p_kind = 'sales_return' and v_lines is not null then
    update public.ledgra_sales_return_lines set amount = round(quantity * unit_price, 4) where return_id = v_id;
    update public.ledgra_sales_returns set refund_amount = (
      select coalesce(sum(quantity * unit_price + tax_amount), 0) from public.ledgra_sales_return_lines where return_id = v_id) where id = v_id;
  elsif p_kind = 'bill' and v_lines is not null then
    -- Goods of the order are its own, also where someone typed them in.
    update public.ledgra_bill_lines b set po_line_id = (
        select p.id from public.ledgra_purchase_order_lines p
        where p.po_id = h.purchase_order_id and coalesce(p.item_id = b.item_id, lower(trim(p.description)) = lower(trim(b.description)))
        order by p.position limit 1)
    from public.ledgra_bills h where h.id = v_id and b.bill_id = h.id and h.purchase_order_id is not null
      and b.po_line_id is null and b.goods_receipt_line_id is null;
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger withdraw_finance_member after delete on public.workspace_invitations
  for each row when (old.accepted_at is null) execute function app.withdraw_finance_member();

create trigger keep_on_payroll before delete on public.crewden_employees
  for each row when (current_user = 'authenticated') execute function app.keep_on_payroll();

create trigger keep_paid_contact before delete on public.ledgra_contacts
  for each row when (current_user = 'authenticated') execute function app.keep_paid_contact();
