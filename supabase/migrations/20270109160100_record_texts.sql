-- Documents as texts of other apps' records.
alter table public.scrivana_documents add column record_table text, add column record_id uuid,
  add check (num_nonnulls(record_table, record_id) <> 1);
create unique index on public.scrivana_documents (record_id, record_table);

create table app.record_texts (
  record_table text primary key,
  opens text not null,
  tells text not null,
  follows text,
  sends text
);
create table app.shared_texts (
  link_id uuid primary key references public.scrivana_share_links (id) on delete cascade,
  content jsonb,
  variables jsonb not null,
  shared_at timestamptz not null default now()
);

alter table public.pactora_contracts
  add column is_archived boolean not null generated always as (archived_at is not null) stored,
  -- The other side, by its first party.
  add column counterparty text;
create index on public.pactora_contracts (workspace_id, title, id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.workspace_day(p_workspace_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select (now() at time zone app.workspace_zone(p_workspace_id))::date
$$;

create or replace function app.money_text(p_company_id uuid, p_amount numeric, p_currency text) returns text
language sql stable security definer set search_path = '' as $$
  select app.write_money(p_amount, p_currency, settings #>> '{locale,number_format}') from public.ledgra_companies where id = p_company_id
$$;

create or replace function app.write_money(p_amount numeric, p_currency text, p_format text) returns text language sql immutable set search_path = '' as $$
  select concat(p_currency, ' ', translate(
    to_char(p_amount, 'FM999,999,999,999,990' || case app.booked_digits(p_currency) when 0 then '' when 3 then '.000' else '.00' end), ',.',
    case p_format when '1.234,56' then '.,' when '1 234,56' then ' ,' when '1''234.56' then '''.' else ',.' end))
$$;

create or replace function app.my_closed_documents() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.scrivana_documents d
  -- The text of a record is as open as the record.
  where d.is_personal and d.record_id is null and d.created_by is distinct from auth.uid()
    and d.workspace_id = any ((select app.my_workspaces())::uuid[]) and d.workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    and not exists (select from public.scrivana_approvals a where a.document_id = d.id and a.approver_id = auth.uid())
    and not exists (
      select from public.scrivana_recipients r where r.document_id = d.id and lower(r.email) = (select app.my_email()) and (select app.has_proven_address()))
    and not exists (select from public.inkseal_documents a where a.id = d.agreement_id and a.owner_id = auth.uid())
$$;

create or replace function app.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_kept
    from files f join app.page_files h using (path)
    union all
    -- A document that was sent is for those who may see agreements, and so are its pictures.
    select f.path, case when d.record_id is not null then d.id = any (app.open_texts(array[d.id], false)) else
      d.workspace_id = any (case when d.was_sent then app.my_agreement_workspaces() else app.my_workspaces() end)
      and not (d.is_personal and d.id = any (app.my_closed_documents())) end, true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;

create or replace function app.pactora_missing_approval(p_contract public.pactora_contracts) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when bool_or(status = 'pending') then 'Not everyone who was asked has approved this contract.'
    when bool_or(status in ('rejected', 'changes_requested')) then 'Somebody who was asked has not approved this contract.'
    when bool_or(status = 'approved') then null
    when app.pactora_setting(p_contract.workspace_id, 'perm.requireApprovalForExecution') <> 'true' then null
    -- Whoever works alone has nobody to ask.
    when exists (select from public.workspace_members where workspace_id = p_contract.workspace_id and role <> 'guest'
      and user_id is distinct from coalesce(auth.uid(), p_contract.created_by)) then 'Nobody has approved this contract yet.' end
  from public.pactora_approvals where contract_id = p_contract.id and revision = p_contract.revision
$$;

create or replace function app.pactora_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_document_id constant uuid := (
  select id from public.scrivana_documents where record_table = 'pactora_contracts' and record_id = coalesce(new.contract_id, old.contract_id));
begin
  update public.pactora_contracts c set revision = revision + 1, counterparty = (
    select coalesce(nullif(company, ''), name) from public.pactora_parties
    where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1)
  where id = coalesce(new.contract_id, old.contract_id);
  if v_document_id is null then return null; end if;
  -- They are the recipients of the text, under the same ids, and get their fields there.
  if tg_op = 'INSERT' then
    perform public.add_scrivana_recipients(v_document_id, jsonb_build_array(r)) from (
      select jsonb_array_elements(app.pactora_text(new.contract_id) -> 'recipients') as r) p where r ->> 'id' = new.id::text;
    perform app.pactora_seat_parties(new.contract_id);
  elsif tg_op = 'UPDATE' then
    update public.scrivana_recipients set name = new.name, email = coalesce(new.email, '') where id = new.id;
  elsif exists (select from public.scrivana_recipients where id = old.id) then
    perform public.remove_scrivana_recipient(old.id);
  end if;
  perform app.refresh_texts('pactora_contracts', array[coalesce(new.contract_id, old.contract_id)]);
  return null;
end $$;

create or replace function app.pactora_tell_of_contracts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if tg_op = 'INSERT' then
    for v in select array_agg(n::public.pactora_contracts) as told, owner_id from new_rows n group by workspace_id, owner_id loop
      perform app.happened(v.told, 'created', array[v.owner_id]);
    end loop;
  elsif tg_op = 'DELETE' then
    for v in
      select array_agg(o::public.pactora_contracts) as told, owner_id from old_rows o
      where exists (select from public.workspaces where id = o.workspace_id) group by workspace_id, owner_id
    loop
      perform app.happened(v.told, 'deleted', array[v.owner_id], '{"place": "audit"}');
    end loop;
    -- Whoever reads what remains of the log may never have seen what somebody earned.
    update public.history h set details = '{}', record_title = 'Employment contract ' || coalesce(o.contract_number, '')
    from old_rows o where o.is_personal and h.record_id = o.id and h.record_table = 'pactora_contracts';
  else
    for v in
      select array_agg(n::public.pactora_contracts order by n.id) as told, n.owner_id, e.event, e.details
      from new_rows n join old_rows o using (id) cross join lateral (
        select case
            when n.status = 'pending_signature' and o.status <> n.status then 'sent'
            when n.execution_date is not null and o.execution_date is null and n.status <> o.status then 'signed'
            when o.status = 'pending_signature' and n.status <> o.status then 'not_signed'
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end
            || jsonb_strip_nulls(jsonb_build_object('by', case when n.status = 'pending_signature' and auth.uid() is null then (
              select app.person_label(created_by) from public.inkseal_documents where id = n.agreement_id) end))
            || app.changes(o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event,
        -- Signing is told by the server, and whoever sent it knows.
        case when v.event = 'sent' then '{}' else array[v.owner_id] end, case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end);
    end loop;
  end if;
  return null;
end $$;

create or replace function public.pactora_figures(p_workspace_id uuid) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
  v_figures jsonb;
begin
  with groups as (
    select status, contract_type, currency, date_trunc('month', created_at)::date as month, count(*) as n, sum(value) as value,
      count(*) filter (where expiration_date between v_today and v_today + 30) as expiring,
      sum(value) filter (where expiration_date between v_today and v_today + 90) as ending_value
    from public.pactora_contracts where workspace_id = p_workspace_id and not is_archived group by 1, 2, 3, 4
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, v_base, v_today) as rate from (select distinct currency from groups) c
  ), worth as (
    select g.*, g.value * rate as worth, ending_value * rate as ending_worth from groups g join rates using (currency)
  )
  select jsonb_build_object(
    'currency', v_base, 'count', coalesce(sum(n), 0), 'value', coalesce(sum(worth), 0),
    'active', coalesce(sum(n) filter (where status in ('active', 'renewed')), 0),
    'active_value', coalesce(sum(worth) filter (where status in ('active', 'renewed')), 0),
    'expiring', coalesce(sum(expiring) filter (where status = 'active'), 0),
    'ending_value', coalesce(sum(ending_worth) filter (where status = 'active'), 0),
    'missing', coalesce((select jsonb_agg(currency order by currency) from rates where rate is null and currency in (select currency from groups where value > 0)), '[]'),
    'statuses', coalesce((select jsonb_object_agg(status, s) from (
      select status, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by status) t), '{}'),
    'types', coalesce((select jsonb_object_agg(contract_type, s) from (
      select contract_type, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by contract_type) t), '{}'),
    'months', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select month, sum(n) as n, coalesce(sum(worth), 0) as value from worth where month > v_today - interval '12 months' group by month) t), '[]'))
  into v_figures from worth;
  return v_figures;
end $$;

select app.offer('public.pactora_figures(uuid)', 'authenticated');

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v_row jsonb;
  v_count int := 0;
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v_row in select jsonb_array_elements(p_rows) loop
    perform public.pactora_draw_up(v_row || jsonb_build_object('workspace_id', p_workspace_id),
      case when v_row ->> 'counterparty' is null then '[]' else jsonb_build_array(jsonb_build_object(
        'name', v_row ->> 'counterparty', 'company', v_row ->> 'counterparty', 'email', v_row ->> 'email')) end);
    v_count := v_count + 1;
  end loop;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function public.pactora_sign_on_paper(p_contract_id uuid, p_party_ids uuid[], p_attachment_id uuid, p_day date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_today constant date := (select app.workspace_day(workspace_id) from public.pactora_contracts where id = p_contract_id);
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  elsif not exists (select from public.pactora_attachments where id = p_attachment_id and contract_id = p_contract_id and kind = 'signed') then
    raise exception 'Add the scan of the signed contract first.' using errcode = 'PT422', detail = 'no_scan';
  elsif p_day > v_today or p_day is null then
    raise exception 'Nobody can have signed on a day that is still to come.' using errcode = 'PT422', detail = 'day';
  end if;
  perform app.pactora_let_out(p_contract_id, null);
  update public.pactora_parties set signing_status = 'signed', signed_at = p_day where contract_id = p_contract_id and id = any (p_party_ids);
  select * into v from public.pactora_contracts where id = p_contract_id;
  perform app.happened(v, 'signed_on_paper', array[v.owner_id], jsonb_build_object('message', (
    select string_agg(name, ', ' order by sequence, created_at) from public.pactora_parties where contract_id = v.id and id = any (p_party_ids))));
  if exists (select from public.pactora_parties where contract_id = v.id and signing_status <> 'signed') then return; end if;
  update public.pactora_contracts set execution_date = p_day, effective_date = coalesce(effective_date, p_day),
    status = case when coalesce(effective_date, p_day) <= v_today then 'active' else 'signed' end
  where id = v.id;
end $$;

select app.offer('public.pactora_sign_on_paper(uuid,uuid[],uuid,date)', 'authenticated');

create or replace function public.pactora_mark_viewed(p_party_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties set signing_status = 'viewed', viewed_at = now()
  where id = p_party_id and signing_status in ('pending', 'notified') and signer_id is null
    and contract_id = any (app.open_contracts(array[contract_id], true));
  if not found then raise exception 'Signing itself says who has seen this contract.' using errcode = '42501'; end if;
end $$;

select app.offer('public.pactora_mark_viewed(uuid)', 'authenticated');

create or replace function public.pactora_link_agreement(p_contract_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) or not exists (
    select from public.inkseal_documents a join public.pactora_contracts c using (workspace_id)
    where a.id = p_agreement_id and c.id = p_contract_id and a.status = 'draft' and app.is_own_agreement(a))
  then
    raise exception 'You can''t send this contract, or it no longer exists.' using errcode = '42501';
  end if;
  perform app.pactora_let_out(p_contract_id, p_agreement_id);
end $$;

select app.offer('public.pactora_link_agreement(uuid,uuid)', 'authenticated');

create or replace function app.pactora_let_out(p_contract_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_missing text;
begin
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  if v.status = any ('{signed,active,renewed,expired,terminated,cancelled}') then
    raise exception 'This contract is % already. Draw up a new one for what changes.', v.status using errcode = 'PT409', detail = 'signed';
  elsif v.agreement_id is distinct from p_agreement_id and exists (
    select from public.inkseal_documents where id = v.agreement_id and status = any ('{sent,pending,in_progress}'))
  then
    raise exception 'This contract is out to be signed. Withdraw it before you send it again.' using errcode = 'PT409', detail = 'out';
  end if;
  v_missing := coalesce(app.pactora_missing_approval(v), app.pactora_missing_signer(v, p_agreement_id));
  if v_missing is not null then
    raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved';
  end if;
  if p_agreement_id is null or v.agreement_id is not distinct from p_agreement_id then return; end if;

  update public.pactora_contracts set agreement_id = p_agreement_id where id = v.id;
  update public.pactora_parties p set signer_id = s.id, signing_status = 'pending', signed_at = null, viewed_at = null
  from public.inkseal_signers s where p.contract_id = v.id and s.document_id = p_agreement_id and lower(trim(p.email)) = lower(s.email);
  -- Whoever signs is a party, also where they were only entered with the signatures.
  insert into public.pactora_parties (contract_id, name, email, role, sequence, signer_id)
  select v.id, name, email, 'counterparty', order_position + 1, id from public.inkseal_signers s
  where document_id = p_agreement_id and role <> 'cc' and not exists (select from public.pactora_parties where contract_id = v.id and signer_id = s.id);
end $$;

create or replace function app.pactora_missing_signer(p_contract public.pactora_contracts, p_agreement_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'Two people of your company have to sign a contract of this value.'
  where app.pactora_setting(p_contract.workspace_id, 'perm.dualSignature') = 'true'
    and p_contract.value >= coalesce(app.whole(app.pactora_setting(p_contract.workspace_id, 'perm.dualSignatureFrom')), 0)
    and 2 > (
      select count(distinct lower(s.email)) from public.inkseal_signers s join auth.users u on lower(u.email) = lower(s.email)
      join public.workspace_members m on m.user_id = u.id and m.workspace_id = p_contract.workspace_id and m.role <> 'guest'
      where s.document_id = p_agreement_id and s.role <> 'cc')
$$;

create or replace function app.pactora_check_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_let_out(id, new.id) from public.pactora_contracts where agreement_id = new.id;
  return new;
end $$;

create or replace function app.pactora_follow_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_today date;
begin
  select * into v from public.pactora_contracts where agreement_id = new.id for no key update;
  if v.id is null then return null; end if;
  v_today := app.workspace_day(v.workspace_id);
  if new.status = any ('{sent,pending,in_progress}') then
    update public.pactora_contracts set status = 'pending_signature' where id = v.id and status <> 'pending_signature';
  elsif new.status = 'completed' then
    update public.pactora_contracts set execution_date = v_today, effective_date = coalesce(effective_date, v_today),
      status = case when coalesce(effective_date, v_today) <= v_today then 'active' else 'signed' end
    where id = v.id;
  elsif v.status = 'pending_signature' then
    -- Declined, withdrawn or too late: it can be changed and sent again.
    update public.pactora_contracts set status = case when app.pactora_missing_approval(v) is null then 'approved' else 'draft' end where id = v.id;
  end if;
  return null;
end $$;

create or replace function app.pactora_follow_signer() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties set
    signing_status = case new.status when 'completed' then 'signed' else new.status end,
    viewed_at = coalesce(viewed_at, case when new.status = 'viewed' then now() end),
    signed_at = case when new.status in ('signed', 'completed') then coalesce(signed_at, now()) end
  where signer_id = new.id and new.status = any ('{pending,notified,viewed,signed,completed,declined}');
  return null;
end $$;

create or replace function app.pactora_guard_status() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_missing text;
begin
  if new.status = any ('{pending_approval,approved,pending_signature,signed}') then
    raise exception 'This follows from approvals and signatures, and can’t be set by hand.' using errcode = 'PT409', detail = 'status';
  elsif tg_op = 'INSERT' then return new;
  elsif old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif new.status = any ('{active,renewed}') and old.status = any ('{draft,negotiation,pending_approval,approved}') then
    v_missing := app.pactora_missing_approval(new);
    if v_missing is not null then raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved'; end if;
  end if;
  return new;
end $$;

create or replace function app.open_templates(p_ids uuid[], p_write boolean) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_templates
  where id = any (p_ids) and workspace_id = any (case when p_write then app.my_template_workspaces() else app.my_workspaces() end)
$$;

create or replace function app.pactora_template_text(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', name) from public.pactora_templates where id = p_template_id
$$;

create or replace function app.pactora_follow_template(p_template_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_templates t set variables = app.names_in(d.content), version = version + (t.updated_at < now() - interval '1 hour')::int
  from public.scrivana_documents d where t.id = p_template_id and d.record_table = 'pactora_templates' and d.record_id = t.id
$$;

create or replace function app.names_in(p_content jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(name order by n), '[]') from (
    select name, min(n) as n from jsonb_path_query(p_content, 'strict $.**?(@."type" == "variable")."attrs"."variableName"') with ordinality v (name, n)
    group by name) names
$$;

create or replace function public.pactora_add_template(p_template jsonb, p_content jsonb default null) returns public.pactora_templates
language plpgsql set search_path = '' as $$
declare v public.pactora_templates := jsonb_populate_record(null::public.pactora_templates, p_template);
begin
  insert into public.pactora_templates (workspace_id, name, description, category_id, contract_type, clause_ids, variables)
  values (v.workspace_id, trim(v.name), v.description, v.category_id, coalesce(v.contract_type, 'custom'), coalesce(v.clause_ids, '{}'), app.names_in(p_content))
  returning * into v;
  perform public.open_record_text('pactora_templates', v.id, p_content);
  return v;
end $$;

select app.offer('public.pactora_add_template(jsonb,jsonb)', 'authenticated');

create or replace function public.pactora_copy_template(p_template_id uuid) returns public.pactora_templates
language sql set search_path = '' as $$
  select public.pactora_add_template(to_jsonb(t) || jsonb_build_object('name', t.name || ' (Copy)'), (
    select content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = t.id))
  from public.pactora_templates t where id = p_template_id
$$;

select app.offer('public.pactora_copy_template(uuid)', 'authenticated');

create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts := jsonb_populate_record(null::public.pactora_contracts, p_contract);
  v_content jsonb := p_content;
begin
  insert into public.pactora_contracts (workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields, value,
    currency, effective_date, expiration_date, notice_period_days, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number)
  values (v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, 'USD'),
    v.effective_date, v.expiration_date, v.notice_period_days, coalesce(v.auto_renew, false), v.renewal_terms, v.jurisdiction, v.governing_law,
    v.contract_number)
  returning * into v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select v.id, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(app.list(p_parties)) with ordinality e (p, n) where trim(p ->> 'name') <> '';
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v.id, v_content), app.pactora_seat_parties(v.id);
  end if;
  select * into v from public.pactora_contracts where id = v.id;
  return v;
end $$;

select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');

create or replace function app.pactora_count_use(p_template_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_templates set usage_count = usage_count + 1
  where id = p_template_id and workspace_id = any (app.my_workspaces('editor'))
$$;

create or replace function app.pactora_text(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', c.title, 'is_personal', c.is_personal,
    -- From the moment it is sent: what people sign is what was approved.
    'is_locked', exists (select from public.inkseal_documents where id = c.agreement_id and status <> all ('{declined,voided,expired}'))
      or exists (select from public.pactora_attachments where contract_id = c.id and kind = 'signed'),
    'variables', jsonb_build_object(
      'contract_title', c.title, 'contract_number', c.contract_number,
      'contract_value', app.write_money(c.value, c.currency, w.notation ->> 'number_format'),
      'effective_date', app.written_day(c.effective_date), 'expiration_date', app.written_day(c.expiration_date),
      'notice_period', c.notice_period_days || ' days', 'renewal_terms', c.renewal_terms,
      'jurisdiction', c.jurisdiction, 'governing_law', c.governing_law,
      'our_company', coalesce(ours.company, ours.name, w.name), 'our_name', ours.name,
      'counterparty', coalesce(theirs.company, theirs.name), 'counterparty_name', theirs.name, 'counterparty_email', theirs.email),
    'recipients', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'email', coalesce(email, ''), 'role', 'signer', 'color',
        (array['#2563eb', '#059669', '#d97706', '#db2777', '#7c3aed'])[1 + (n - 1) % 5]) order by n), '[]')
      from (select *, row_number() over (order by sequence, created_at, id) as n from public.pactora_parties where contract_id = c.id) p))
  from public.pactora_contracts c join public.workspaces w on w.id = c.workspace_id
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role = 'our_company' order by sequence, created_at, id limit 1) ours on true
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1
  ) theirs on true
  where c.id = p_contract_id
$$;

create or replace function app.written_day(p_day date) returns text language sql immutable set search_path = '' as $$
  select to_char(p_day, 'FMDD FMMonth YYYY')
$$;

create or replace function app.pactora_follow_text(p_contract_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set revision = revision + 1
  where id = p_contract_id and exists (select from public.pactora_approvals a where a.contract_id = c.id and a.revision = c.revision)
$$;

create or replace function app.pactora_refresh_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.refresh_texts(tg_table_name, array[new.id]);
  return null;
end $$;

create or replace function app.pactora_seat_parties(p_contract_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
begin
  for v in
    select distinct on (seat) case role when 'our_company' then 'us' else 'client' end as seat, id
    from public.pactora_parties where contract_id = p_contract_id and role <> 'witness' order by seat, sequence, created_at, id
  loop
    update public.scrivana_documents set
      content = replace(content::text, format('"recipientId": "%s"', v.seat), format('"recipientId": "%s"', v.id))::jsonb
    where record_table = 'pactora_contracts' and record_id = p_contract_id and not is_locked
      and strpos(content::text, format('"recipientId": "%s"', v.seat)) > 0;
  end loop;
end $$;

create or replace function app.take_scrivana_document(p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.scrivana_documents
  where id = p_document_id and case when record_id is not null then id = any (app.open_texts(array[id], true)) else
    (workspace_id = any (case when was_sent then app.my_agreement_workspaces() else app.my_workspaces('editor') end)
      or is_personal and workspace_id = any (app.my_hiring_workspaces()))
    and not (is_personal and id = any (app.my_closed_documents())) end
  for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function public.copy_scrivana_document(p_document_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_content text;
  v_recipients jsonb;
  v_recipient jsonb;
begin
  select content::text into v_content from public.scrivana_documents where id = p_document_id;
  insert into public.scrivana_documents
    (workspace_id, folder_id, title, category, is_personal, word_count, variables, page_size, margin_size, watermark)
  select workspace_id, folder_id, coalesce(nullif(title, ''), 'Untitled Document') || ' (Copy)', category, is_personal, word_count,
    variables, page_size, margin_size, watermark
  from public.scrivana_documents where id = p_document_id
    -- The text of another app's record is copied with the record, by its app.
    and record_id is null returning id into v_copy;
  if v_copy is null then
    raise exception 'This document no longer exists.' using errcode = '42501';
  end if;
  perform app.close_copy(v_copy, p_document_id);
  select jsonb_agg(to_jsonb(r) || jsonb_build_object('id', gen_random_uuid(), 'copied_id', id) order by created_at, id)
  into v_recipients from public.scrivana_recipients r where document_id = p_document_id;
  if v_recipients is not null then perform public.add_scrivana_recipients(v_copy, v_recipients); end if;
  for v_recipient in select jsonb_array_elements(v_recipients) loop
    v_content := replace(v_content, v_recipient ->> 'copied_id', v_recipient ->> 'id');
  end loop;
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;

select app.offer('public.copy_scrivana_document(uuid)', 'authenticated');

create or replace function public.search_documents(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.id, d.title, app.excerpt(d.search_text, words)
  from public.scrivana_documents d, (select p_words[:20] offset 0) sought (words)
  where d.workspace_id = p_workspace_id and d.record_id is null
    and app.has_words(concat_ws(' ', d.title, d.search_text), words)
  order by app.has_words(d.title, words) desc, d.updated_at desc, d.id limit 20
$$;

select app.offer('public.search_documents(uuid,text[])', 'authenticated');

create or replace function public.documents_with(p_workspace_id uuid, p_words text[]) returns setof uuid
language sql stable set search_path = '' as $$
  select id from public.scrivana_documents, (select p_words[:20] offset 0) sought (words)
  where workspace_id = p_workspace_id and record_id is null and app.has_words(search_text, words)
  order by updated_at desc, id
$$;

select app.offer('public.documents_with(uuid,text[])', 'authenticated');

create or replace function app.hold_texts(
  p_table regclass, p_opens text, p_tells text, p_follows text default null, p_sends text default null
) returns void language plpgsql set search_path = '' as $$
declare v_table constant name := (select relname from pg_class where oid = p_table);
begin
  -- One that isn't there would refuse everything without a word.
  perform (function || parameters)::regprocedure from (values
    (p_opens, '(uuid[],boolean)'), (p_tells, '(uuid)'), (p_follows, '(uuid)'), (p_sends, '(uuid,uuid)')) f (function, parameters)
  where function is not null;
  insert into app.record_texts (record_table, opens, tells, follows, sends) values (v_table, p_opens, p_tells, p_follows, p_sends);
  execute format('create policy %I on public.scrivana_documents for select to authenticated
    using (record_table = %L and record_id in (select id from %s))', 'read ' || v_table, v_table, p_table);
  execute format('create policy %I on public.scrivana_documents for update to authenticated
    using (record_table = %L and record_id = any (%s(array[record_id], true)))', 'write ' || v_table, v_table, p_opens);
  execute format('create trigger remove_text after delete on %s referencing old table as gone
    for each statement execute function app.remove_record_texts()', p_table);
end $$;

create or replace function app.remove_record_texts() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.scrivana_documents where record_table = tg_table_name and record_id in (select id from gone);
  return null;
end $$;

create or replace function app.open_texts(p_ids uuid[], p_write boolean) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_open uuid[];
  v_all uuid[] := '{}';
begin
  for v in
    select r.opens, array_agg(d.record_id) as records from public.scrivana_documents d join app.record_texts r using (record_table)
    where d.id = any (p_ids) group by r.opens
  loop
    execute format('select %s($1, $2)', v.opens) into v_open using v.records, p_write;
    v_all := v_all || v_open;
  end loop;
  return array(select id from public.scrivana_documents where id = any (p_ids) and record_id = any (v_all));
end $$;

create or replace function app.record_says(p_table text, p_record_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_says jsonb;
begin
  execute format('select %s($1)', (select tells from app.record_texts where record_table = p_table)) into v_says using p_record_id;
  return v_says;
end $$;

create or replace function app.take_from_record() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_says constant jsonb := app.record_says(new.record_table, new.record_id);
  v_values constant jsonb := coalesce(v_says -> 'variables', '{}');
begin
  if v_says is null then return new; end if;
  new.title := v_says ->> 'title';
  new.is_personal := coalesce((v_says ->> 'is_personal')::boolean, false);
  new.is_locked := coalesce((v_says ->> 'is_locked')::boolean, false);
  new.variables := case when tg_op = 'UPDATE' and new.is_locked then new.variables
    else new.variables - array(select jsonb_object_keys(v_values)) || jsonb_strip_nulls(v_values) end;
  return new;
end $$;

create or replace function app.refresh_texts(p_table text, p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.scrivana_documents set variables = variables where record_table = p_table and record_id = any (p_ids)
$$;

create or replace function app.tell_record(p_document public.scrivana_documents, p_what text, p_agreement_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_function constant text := (select to_jsonb(r) ->> p_what from app.record_texts r where record_table = p_document.record_table);
begin
  if v_function is null then return; end if;
  if p_what = 'sends' then execute format('select %s($1, $2)', v_function) using p_document.record_id, p_agreement_id;
  else execute format('select %s($1)', v_function) using p_document.record_id; end if;
end $$;

create or replace function app.follow_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_record(new, 'follows');
  return null;
end $$;

create or replace function public.open_record_text(p_table text, p_record_id uuid, p_content jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_open uuid[];
  v_workspace_id uuid;
  v_says jsonb;
begin
  select id into v_id from public.scrivana_documents where record_table = p_table and record_id = p_record_id;
  if v_id is not null then return v_id; end if;
  execute format('select %s(array[$1], true)', (select opens from app.record_texts where record_table = p_table)) into v_open using p_record_id;
  if not p_record_id = any (v_open) then return null; end if;
  execute format('select workspace_id from public.%I where id = $1', p_table) into v_workspace_id using p_record_id;
  insert into public.scrivana_documents (workspace_id, record_table, record_id, content) values (v_workspace_id, p_table, p_record_id, p_content)
  -- Two windows may open it at once.
  on conflict (record_id, record_table) do nothing returning id into v_id;
  if v_id is null then return public.open_record_text(p_table, p_record_id); end if;
  v_says := app.record_says(p_table, p_record_id);
  if v_says -> 'recipients' <> '[]' then perform public.add_scrivana_recipients(v_id, v_says -> 'recipients'); end if;
  return v_id;
end $$;

select app.offer('public.open_record_text(text,uuid,jsonb)', 'authenticated');

create or replace function app.keep_shared_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.shared_texts (link_id, content, variables)
  select new.id, content, variables from public.scrivana_documents where id = new.document_id and record_id is not null;
  return null;
end $$;

create or replace function public.shared_text(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(t) from app.shared_texts t where link_id = p_link_id
$$;

select app.offer('public.shared_text(uuid)', 'service_role');

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and app.may_send(d.workspace_id, d.is_personal)
      and (d.record_id is null or d.id = any (app.open_texts(array[d.id], true)))
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  perform app.tell_record(d, 'sends', p_agreement_id) from public.scrivana_documents d where id = p_document_id;
  perform app.mark_agreement_of(d) from public.scrivana_documents d where id = p_document_id and is_personal;
  -- From now on the document is its sender's: a colleague's link would go on showing it to whom they like.
  delete from public.scrivana_share_links where document_id = p_document_id and created_by is distinct from auth.uid();
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

do $$
declare v record;
begin
  -- The usual rules are for documents that stand by themselves.
  for v in
    select policyname, coalesce(qual, with_check) as rule, qual is null as is_check from pg_policies
    where tablename = 'scrivana_documents' and permissive = 'PERMISSIVE'
  loop
    execute format('alter policy %I on public.scrivana_documents %s (record_id is null and (%s))',
      v.policyname, case when v.is_check then 'with check' else 'using' end, v.rule);
  end loop;
end $$;
alter policy of_agreement on public.scrivana_documents using (record_id is not null or not was_sent
  or workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
  or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));

create trigger bring_record before insert or update on public.scrivana_documents
  for each row when (new.record_id is not null) execute function app.take_from_record();
create trigger follow_text after update on public.scrivana_documents
  for each row when (new.record_id is not null and new.content_revision > old.content_revision) execute function app.follow_text();
create trigger keep_text after insert on public.scrivana_share_links for each row execute function app.keep_shared_text();

select app.hold_texts('public.pactora_contracts', 'app.open_contracts', 'app.pactora_text', 'app.pactora_follow_text', 'app.pactora_let_out');
create trigger refresh_text after update on public.pactora_contracts for each row
  when ((old.title, old.contract_number, old.value, old.currency, old.effective_date, old.expiration_date, old.notice_period_days, old.renewal_terms,
      old.jurisdiction, old.governing_law, old.is_personal, old.status, old.agreement_id)
    is distinct from (new.title, new.contract_number, new.value, new.currency, new.effective_date, new.expiration_date, new.notice_period_days,
      new.renewal_terms, new.jurisdiction, new.governing_law, new.is_personal, new.status, new.agreement_id))
  execute function app.pactora_refresh_text();

create trigger guard_status before update of status on public.pactora_contracts for each row
  when (current_user = 'authenticated' and new.status <> old.status) execute function app.pactora_guard_status();
create trigger guard_new_status before insert on public.pactora_contracts for each row
  when (current_user = 'authenticated') execute function app.pactora_guard_status();
create trigger check_contract before update of status on public.inkseal_documents for each row
  when (old.status = 'draft' and new.status = any ('{sent,pending,in_progress}')) execute function app.pactora_check_agreement();
create trigger follow_contract after update of status on public.inkseal_documents for each row
  when (new.status <> old.status) execute function app.pactora_follow_agreement();
create trigger follow_party after update of status on public.inkseal_signers for each row
  when (new.status <> old.status) execute function app.pactora_follow_signer();

select app.hold_texts('public.pactora_templates', 'app.open_templates', 'app.pactora_template_text', 'app.pactora_follow_template');
create trigger refresh_text after update of name on public.pactora_templates for each row
  when (new.name <> old.name) execute function app.pactora_refresh_text();
revoke insert, update on public.pactora_templates from authenticated;
grant insert (id, workspace_id, name, description, category_id, contract_type, clause_ids, variables, is_active),
  update (name, description, category_id, contract_type, clause_ids, is_active) on public.pactora_templates to authenticated;
