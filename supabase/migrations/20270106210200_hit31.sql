-- The rate that approvals go by. Until today, one that nobody had touched for a day was.
alter table public.ledgra_fx_rates add vouched_rate numeric;
alter table public.ledgra_fx_rates disable trigger user;
update public.ledgra_fx_rates set vouched_rate = rate where company_id is null or updated_at < now() - interval '1 day';
alter table public.ledgra_fx_rates enable trigger user;

-- Everybody who wrote a pay run, since none of them approves it.
alter table public.ledgra_pay_runs add written_by uuid[] not null default '{}';
alter table public.ledgra_pay_runs disable trigger user;
update public.ledgra_pay_runs set written_by = array[created_by] where created_by is not null;
alter table public.ledgra_pay_runs enable trigger user;

-- They stand in the certificate, and everybody else waits while it is written.
alter table public.inkseal_signers add constraint modest_texts check (length(name) + length(email) <= 2000) not valid;
alter table public.inkseal_documents add constraint modest_texts check (length(title) <= 2000) not valid;

-- Who recorded a request; those that holders made themselves have nobody here.
alter table public.sharewick_exercise_requests add created_by uuid default auth.uid() references auth.users on delete set null;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.others_may_approve(uuid,text);

drop function app.require_decider(uuid,text,text,uuid,uuid);

create or replace function app.key_tables() returns regclass[] language sql stable set search_path = '' as $$
  select '{public.api_keys,public.gridmere_api_keys,public.dealwright_api_keys}'::regclass[]
$$;

create or replace function app.end_keys_of() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_table regclass;
begin
  foreach v_table in array app.key_tables() loop
    execute format('update %s k set expires_at = least(expires_at, now())
      where workspace_id = $1 and created_by = $2 and to_jsonb(k) -> ''permissions'' is distinct from ''["form"]''', v_table)
    using old.workspace_id, old.user_id;
  end loop;
  return null;
end $$;

create or replace function app.end_orphaned_key() returns trigger language plpgsql set search_path = '' as $$
begin
  if to_jsonb(new) -> 'permissions' is distinct from '["form"]' then new.expires_at := least(new.expires_at, now()); end if;
  return new;
end $$;

create or replace function app.files_in(p_document jsonb) returns setof text
language sql immutable set search_path = '' as $$
  with files as (
    select concat_ws('/', workspace #>> '{}', app #>> '{}', key #>> '{}') as path
    from rows from (
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-workspace"'),
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-app"'),
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-key"')
    ) stored (workspace, app, key)
    union all
    select substring(address #>> '{}' from '[0-9a-f-]{36}/(?:editor|jotwell)/[^?#]+') from (
      select jsonb_path_query(p_document, '$.**.attrs.src ? (@.type() == "string")')
      union all select jsonb_path_query(p_document, '$.**.attrs.url ? (@.type() == "string")')
    ) addresses (address)
  )
  select distinct path from files where path ~ '^[^/]+/(editor/(images|videos|audio)|jotwell)/' and length(path) <= 1000
$$;

create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    p_total / lately.vouched, case when lately.vouched is null
      then p_total * app.rough_rate(c.base_currency) / app.rough_rate(p_currency) end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      (array_agg(vouched_rate order by rate_date desc, vouched_rate) filter (where vouched_rate is not null))[1] as vouched
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

create or replace function app.others_may_approve(p_company_id uuid, p_capability text, variadic p_but uuid[] default '{}') returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.ledgra_companies c
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id <> auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
    left join public.ledgra_roles r on r.id = m.role_id
    where c.id = p_company_id and w.user_id <> all (p_but)
      and (app.role_rank(w.role) >= 3 or app.finance_role_allows(m.role, r.permissions, p_capability)))
$$;

create or replace function app.keep_paid_contact() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_contact_bank_details where id = old.id) then perform app.require_finance(old.company_id, 'purchases.post'); end if;
  return old;
end $$;

create or replace function app.rough_rate(p_currency text) returns numeric language sql immutable set search_path = '' as $$
  select coalesce(('{
    "AED": 3.7, "ARS": 1100, "AUD": 1.5, "BDT": 120, "BGN": 1.8, "BHD": 0.38, "BRL": 5.7, "CAD": 1.4, "CHF": 0.85, "CLP": 950,
    "CNY": 7.2, "COP": 4200, "CZK": 23, "DKK": 6.8, "EGP": 50, "EUR": 0.9, "GBP": 0.77, "GHS": 15, "HKD": 7.8, "HUF": 370,
    "IDR": 16000, "ILS": 3.6, "INR": 86, "ISK": 135, "JOD": 0.71, "JPY": 150, "KES": 130, "KRW": 1400, "KWD": 0.31, "KZT": 510,
    "LKR": 300, "MAD": 9.7, "MXN": 20, "MYR": 4.4, "NGN": 1550, "NOK": 10.5, "NPR": 137, "NZD": 1.7, "OMR": 0.385, "PEN": 3.7,
    "PHP": 57, "PKR": 280, "PLN": 3.9, "PYG": 7900, "QAR": 3.6, "RON": 4.5, "RSD": 105, "RUB": 90, "SAR": 3.75, "SEK": 10,
    "SGD": 1.3, "THB": 34, "TND": 3.1, "TRY": 38, "TWD": 32, "TZS": 2600, "UAH": 41, "UGX": 3700, "UYU": 42, "VND": 25500,
    "XAF": 600, "XOF": 600, "ZAR": 18.5
  }'::jsonb ->> p_currency)::numeric, 1)
$$;

create or replace function app.vouch_for_rate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is null or new.company_id = any (app.my_finance_companies('admin')) then
    new.vouched_rate := new.rate;
  elsif tg_op = 'UPDATE' and (new.base_currency, new.quote_currency) = (old.base_currency, old.quote_currency) then
    new.vouched_rate := old.vouched_rate;
  else
    new.vouched_rate := null;
  end if;
  return new;
end $$;

create or replace function app.guard_pay_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant text := nullif(concat_ws('|', nullif(trim(old.bank_iban), ''), nullif(trim(old.bank_account_number), '')), '');
begin
  if v_old is not null and not old.company_id = any (app.my_finance_companies('payroll.post')) and (tg_op = 'DELETE'
    or (new.bank_iban, new.bank_account_number, new.bank_routing_number) is distinct from (old.bank_iban, old.bank_account_number, old.bank_routing_number))
  then
    raise exception 'Only those who pay change where % is paid.', old.name using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.require_decider(p_company_id uuid, p_capability text, p_type text, p_id uuid, variadic p_by uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, p_capability);
  if not coalesce(auth.uid() = any (p_by), false) then return; end if;
  if app.others_may_approve(p_company_id, p_capability, variadic array_remove(p_by, null)) then
    raise exception 'Nobody approves their own %. Someone else who may approve has to decide.',
      case p_type when 'expense' then 'expenses' when 'pay_run' then 'pay runs' else 'reimbursement runs' end using errcode = '42501';
  end if;
  perform app.log_finance(p_company_id, p_type, p_id::text, 'approved by the only approver',
    p_area => case p_type when 'pay_run' then 'payroll' else 'accounting' end);
end $$;

create or replace function app.sum_pay_run(p_id uuid) returns public.ledgra_pay_runs
language sql security definer set search_path = '' as $$
  update public.ledgra_pay_runs r set employee_count = s.count, gross_total = s.gross, net_total = s.net,
    withheld_total = s.gross - s.net, employer_total = s.employer,
    written_by = case when auth.uid() = any (r.written_by) then r.written_by else r.written_by || auth.uid() end
  from (
    select count(*) as count, coalesce(sum(gross_pay), 0) as gross, coalesce(sum(net_pay), 0) as net,
      coalesce(sum(pf_employer + esi_employer + gosi_employer), 0) as employer
    from public.ledgra_pay_run_lines where pay_run_id = p_id
  ) s where r.id = p_id returning r.*
$$;

create or replace function public.ledgra_move_pay_run(p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, case p_status when 'paid' then 'payroll.post' else 'payroll.approve' end);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  -- The company may have chosen another account for net pay since it was approved.
  v_owed_in constant uuid := (select account_id from public.ledgra_journal_lines
    where journal_entry_id = v.journal_entry_id and description = 'Net pay' limit 1);
  v_entry jsonb := jsonb_build_object('reference', v.run_number, 'source_type', 'pay_run', 'source_id', v.id, 'currency', v.currency);
begin
  perform app.require_keys(p_details, '{net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_at = null, paid_by = null
      where id = p_id;
      if v.payment_entry_id is not null then perform app.reverse_entry(v.payment_entry_id, null, p_details ->> 'reason'); end if;
    else
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_details ->> 'reason'); end if;
    end if;

  elsif p_status = 'approved' then
    perform app.require_decider(v.company_id, 'payroll.approve', 'pay_run', p_id, variadic v.written_by);
    if v.employee_count = 0 then raise exception 'Nobody is in this pay run.' using errcode = '23514'; end if;
    select employee_name into v_negative from public.ledgra_pay_run_lines where pay_run_id = p_id and net_pay < 0 order by position limit 1;
    if v_negative is not null then
      raise exception 'More is taken off the pay of % than there is.', v_negative using errcode = '23514';
    end if;
    perform app.refuse_double_pay(v);
    if v.currency <> v_base then
      v.exchange_rate := coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
    end if;
    update public.ledgra_pay_runs set status = p_status, approved_at = now(), approved_by = auth.uid(), exchange_rate = v.exchange_rate,
      journal_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', least(v.pay_period_end, v.payment_date), 'description', 'Pay run ' || v.run_number,
          'source_step', 'approved', 'exchange_rate', v.exchange_rate),
        app.part('pay_run_approved', 'wages', v.gross_total, '{"description": "Wages"}')
        || app.part('pay_run_approved', 'employer', v.employer_total, '{"description": "Employer''s contributions"}')
        || app.part('pay_run_approved', 'net', v.net_total, '{"description": "Net pay"}')
        || app.part('pay_run_approved', 'taxes', v.withheld_total + v.employer_total, '{"description": "Taxes and contributions"}'))
    where id = p_id;

  elsif p_status = 'paid' then
    if v.status <> 'approved' then
      raise exception 'A pay run is approved before it is paid.' using errcode = 'PT409';
    elsif coalesce(p_details ->> 'bank_account_id', '') = '' then
      raise exception 'Select the bank account to pay from' using errcode = '23514';
    end if;
    update public.ledgra_pay_runs set status = p_status, paid_at = now(), paid_by = auth.uid(),
      bank_account_id = (p_details ->> 'bank_account_id')::uuid,
      payment_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', coalesce((p_details ->> 'date')::date, v.payment_date), 'description', 'Pay run ' || v.run_number || ' paid',
          'source_step', 'paid', 'exchange_rate', case when v.currency <> v_base then coalesce((p_details ->> 'exchange_rate')::numeric,
            app.exchange_rate(v.company_id, v.currency, coalesce((p_details ->> 'date')::date, v.payment_date)), v.exchange_rate) end),
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay', 'account_id', v_owed_in,
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;

select app.offer('public.ledgra_move_pay_run(uuid,text,jsonb)', 'authenticated');

create or replace function app.is_sent(p_file text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.inkseal_file_digests where path = p_file) or exists (
    select from public.inkseal_documents d
    where workspace_id::text = split_part(p_file, '/', 1) and app.is_on_its_way(d) and p_file in (
      split_part(split_part(file_url, '/inkseal-documents/', 2), '?', 1),
      split_part(split_part(signed_file_url, '/inkseal-documents/', 2), '?', 1)))
$$;

create or replace function app.is_on_its_way(p_document public.inkseal_documents) returns boolean
language sql immutable set search_path = '' as $$
  select p_document.status <> 'draft' or num_nonnulls(p_document.scheduled_send_at, p_document.bulk_job_id) > 0
$$;

create or replace function public.inkseal_sign(p_entry jsonb, p_values jsonb, p_signature text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_field public.inkseal_fields;
  v_value text;
  v_changes jsonb := '[]';
  v_in_person boolean := p_entry ? 'in_person';
  v_is_last boolean;
begin
  select * into v from app.act_in_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  if p_entry ->> 'form' <> app.shown_form(v_document.id, v_signer.id) or exists (
    select from public.inkseal_fields f where signer_id = v_signer.id and app.is_fixed(f) and not p_values ? f.id::text
  ) then
    raise exception 'The sender has changed this agreement meanwhile. Open your link again and look at it once more.'
      using errcode = 'PT409', detail = 'changed';
  end if;
  if v_signer.consented_at is null then
    raise exception 'Agree to sign electronically first.' using errcode = 'PT409', detail = 'no_consent';
  end if;
  if exists (
    select from jsonb_object_keys(p_values) k
    where not exists (select from public.inkseal_fields where id::text = k and signer_id = v_signer.id)
  ) then
    raise exception 'This field is not yours to fill.' using errcode = 'PT403', detail = 'wrong_field';
  end if;
  if coalesce(p_signature, '') !~ '^data:image/(png|jpeg);base64,[A-Za-z0-9+/=]+$' or length(p_signature) > 700000 then
    raise exception 'Your signature is missing.' using errcode = 'PT422', detail = 'no_signature';
  end if;

  for v_field in
    select * from public.inkseal_fields where document_id = v_document.id and signer_id = v_signer.id
    order by page_number, y, x, id
  loop
    v_value := case when app.is_fixed(v_field) then v_field.default_value
      else app.checked_value(v_field, p_values ->> v_field.id::text, p_entry ->> 'day') end;
    if v_value is null and v_field.required then
      raise exception '"%" on page % is still empty.', coalesce(nullif(v_field.label, ''), v_field.field_type), v_field.page_number
        using errcode = 'PT422', detail = 'missing_field';
    end if;
    update public.inkseal_fields set value = v_value, filled_at = case when v_value is not null then now() end
    where id = v_field.id;
    if trim(v_field.default_value) not in ('', 'false') and v_value is distinct from v_field.default_value
      and v_field.field_type not in ('signature', 'initials', 'date_signed') then
      v_changes := v_changes || jsonb_build_object('label', coalesce(nullif(v_field.label, ''), v_field.field_type),
        'from', v_field.default_value, 'to', v_value);
    end if;
    if v_value is not null then
      insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
      values (v_document.id, v_signer.id, 'field_filled', p_entry ->> 'ip',
        jsonb_build_object('field_label', coalesce(nullif(v_field.label, ''), v_field.field_type)));
    end if;
  end loop;
  -- Everybody else waits while these are written into the file.
  if 100000 < (select sum(length(value)) from public.inkseal_fields
    where document_id = v_document.id and field_type not in ('signature', 'initials'))
  then
    raise exception 'The fields of this agreement hold more text than can be written into it.' using errcode = 'PT422', detail = 'too_long';
  end if;

  if p_entry ? 'seconds' then
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
    values (v_document.id, v_signer.id, 'time_on_page', p_entry ->> 'ip', jsonb_build_object('seconds', p_entry -> 'seconds'));
  end if;
  insert into public.inkseal_signatures (signer_id, document_id, picture) values (v_signer.id, v_document.id, p_signature);
  update public.inkseal_signers set status = case when v_in_person then 'completed' else 'signed' end, signed_at = now()
  where id = v_signer.id;
  perform app.note_agreement(v_document.id, v_signer.id, case when v_in_person then 'signed_in_person' else 'signed' end,
    p_entry, jsonb_build_object('signer_name', v_signer.name, 'email', v_signer.email, 'identity', v.proof,
      'signed_sha256', app.signed_digest(v_signer.id)) || case when v_changes <> '[]' then jsonb_build_object('changes', v_changes) else '{}' end);

  v_is_last := not exists (
    select from public.inkseal_signers where document_id = v_document.id and role <> 'cc'
      and status not in ('signed', 'completed'));
  update public.inkseal_documents set status = case when v_is_last then 'completed' else 'in_progress' end,
    completed_at = case when v_is_last then now() end
  where id = v_document.id;
  if v_in_person then perform app.advance_session((p_entry ->> 'in_person')::uuid); end if;

  if v_is_last then
    perform app.note_agreement(v_document.id, null, case when v_in_person then 'completed_in_person' else 'completed' end,
      '{}', jsonb_build_object('total_signers', (
        select count(*) from public.inkseal_signers where document_id = v_document.id and role <> 'cc')));
    perform app.tell_owner(v_document, 'completed', 'Everyone has signed', app.changes_in_words(v_document.id));
    perform public.schedule_work('inkseal-seal', jsonb_build_object('document_id', v_document.id), now(), v_document.id::text);
  else
    perform app.tell_owner(v_document, 'signed', v_signer.name || ' has signed', app.changes_in_words(v_document.id, v_signer.id));
    if v_document.signing_order = 'sequential' then
      perform public.schedule_work('inkseal-next-signer', jsonb_build_object('document_id', v_document.id), now(),
        v_signer.id::text);
    end if;
  end if;
  return jsonb_build_object('is_completed', v_is_last);
end $$;

select app.offer('public.inkseal_sign(jsonb,jsonb,text)', 'service_role');

create or replace function public.inkseal_draft_from_template(p_run_id uuid, p_template_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.inkseal_workflow_runs;
  v_source public.inkseal_documents;
  v_template public.inkseal_templates;
  v_signers jsonb;
  v_id uuid;
begin
  select * into v_run from public.inkseal_workflow_runs where id = p_run_id;
  select * into v_source from public.inkseal_documents where id = v_run.document_id;
  select * into v_template from public.inkseal_templates where id = p_template_id and workspace_id = v_run.workspace_id;
  if v_template.id is null or v_source.id is null then
    raise exception 'The template no longer exists.' using errcode = 'PT404';
  end if;
  select jsonb_agg(jsonb_build_object('name', s.name, 'email', s.email, 'role', s.role, 'auth_method', 'email',
    'order_position', s.order_position, 'fields', (
      select coalesce(jsonb_agg(f || jsonb_build_object('field_type', coalesce(f ->> 'field_type', f ->> 'type'),
        'x', coalesce(f -> 'x', f -> 'position_x'), 'y', coalesce(f -> 'y', f -> 'position_y'))), '[]')
      from jsonb_array_elements(v_template.fields_config) f
      where coalesce((f ->> 'signer_index')::integer, 0) = s.n)) order by s.n)
  into v_signers
  from (select *, row_number() over (order by order_position, created_at) - 1 as n
    from public.inkseal_signers where document_id = v_source.id) s;
  v_id := app.write_envelope(jsonb_build_object(
    'workspace_id', v_run.workspace_id, 'title', v_template.name || ' — ' || v_source.title, 'template_id', v_template.id,
    'file_url', v_template.file_url, 'file_name', v_template.file_name, 'file_size', v_template.file_size,
    'page_count', v_template.page_count, 'signing_order', v_source.signing_order),
    coalesce(v_signers, '[]'), jsonb_build_object('workflow_run', v_run.id)) ->> 'id';
  update public.inkseal_documents set owner_id = v_run.answered_by, created_by = v_run.answered_by where id = v_id;
  insert into public.inkseal_workflow_agreements (document_id, workflow_id)
  select v_id, v_run.workflow_id union
  select v_id, workflow_id from public.inkseal_workflow_agreements where document_id = v_source.id;
  return v_template.name || ' — ' || v_source.title;
end $$;

select app.offer('public.inkseal_draft_from_template(uuid,uuid)', 'service_role');

create or replace function app.keep_written_document() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.is_locked then
    raise exception '“%” is locked. Unlock it to delete it.', coalesce(nullif(old.title, ''), 'Untitled Document')
      using errcode = 'PT409', detail = 'locked';
  elsif old.was_sent and not old.workspace_id = any (app.my_workspaces('admin')) and not exists (
    select from public.inkseal_documents a where a.id = old.agreement_id and app.is_own_agreement(a))
  then
    raise exception '“%” was sent to be signed. Only its sender or an admin can delete it.', coalesce(nullif(old.title, ''), 'Untitled Document')
      using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
begin
  -- A backup brings back what was on record. What only admins can record, only they bring back.
  if current_setting('app.restoring', true) = 'on' and v_is_admin then return new; end if;
  if tg_op = 'UPDATE' then
    if app.consent_text(new) <> app.consent_text(old) or old.effective_date <> coalesce(new.effective_date, 'infinity') then
      if app.is_signed_consent(old) then
        raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
      elsif new.signers @? '$[*].signer_id' then
        -- The directors have the earlier text before them: signing that says nothing about this one.
        new.signers := (select jsonb_agg(value - 'signer_id' order by n) from jsonb_array_elements(new.signers) with ordinality s (value, n));
        if new.status = 'circulated' then new.status := 'draft'; end if;
      end if;
    end if;
    if new.required_signers < old.required_signers and auth.uid() is not null and not v_is_admin
      and (old.status <> 'draft' or app.is_signed_consent(old))
    then
      raise exception 'The directors were asked already. Only workspace admins can do with fewer signatures.' using errcode = '42501';
    end if;
  end if;
  if new.status = 'approved' and (tg_op = 'INSERT' or old.status <> 'approved') and v_signed = 0 and v_missing <= 0
    and auth.uid() is not null and not v_is_admin and not app.is_new_company(new.company_id)
  then
    raise exception 'Nobody has signed this. Only workspace admins can approve it by hand.' using errcode = '42501';
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.guard_exercise() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.created_by = auth.uid() and not old.company_id = any (app.my_managed_companies()) then
    raise exception 'You recorded this request yourself: someone else has to approve it.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.is_my_grant(p_grant public.sharewick_option_grants) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(lower(trim(p_grant.recipient_email)) = app.my_email(), false) or exists (
    select from public.sharewick_shareholders where id = p_grant.shareholder_id and lower(trim(email)) = app.my_email())
$$;

create or replace function app.guard_grant() returns trigger language plpgsql set search_path = '' as $$
begin
  if coalesce(new.company_id, old.company_id) = any (app.my_managed_companies())
    or app.is_new_company(coalesce(new.company_id, old.company_id))
  then return coalesce(new, old); end if;
  if tg_op <> 'INSERT' and app.is_my_grant(old) or tg_op <> 'DELETE' and app.is_my_grant(new) then
    raise exception 'Nobody writes their own grants. Ask a workspace admin.' using errcode = '42501';
  elsif tg_op <> 'DELETE' and new.status is distinct from old.status and (new.status = 'accepted'
    or old.status = 'offered' and new.status in ('vesting', 'fully_vested', 'exercised'))
  then
    raise exception '% accepts this grant on the page of the offer. Only workspace admins can record it by hand.',
      new.recipient_name using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.company_signer(p_settings jsonb) returns text language sql immutable set search_path = '' as $$
  select concat_ws(' | ', coalesce(s ->> 'board_signer_name', ''), lower(coalesce(s ->> 'board_signer_email', '')), coalesce(s ->> 'require_signature', 'true'))
  from (select p_settings -> 'grant_signing' as s) signing
$$;

create or replace function public.sharewick_merge_settings(p_company_id uuid, p_patch jsonb) returns public.sharewick_settings
language plpgsql security definer set search_path = '' as $$
declare v_row public.sharewick_settings;
begin
  if not p_company_id = any (app.my_companies('records', true)) then
    raise exception 'You can''t change this company''s settings.' using errcode = '42501';
  end if;
  if p_patch ? 'access' and not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins decide who sees what.' using errcode = '42501';
  elsif p_patch ? 'grant_signing' and not p_company_id = any (app.my_managed_companies()) and not app.is_new_company(p_company_id)
    and app.company_signer(p_patch) <> app.company_signer((select settings from public.sharewick_settings where company_id = p_company_id))
  then
    raise exception 'Only workspace admins decide who signs for the company.' using errcode = '42501';
  end if;
  insert into public.sharewick_settings as s (company_id, settings) values (p_company_id, p_patch)
  on conflict (company_id) do update set settings = app.merge_settings(s.settings, excluded.settings)
  returning * into v_row;
  return v_row;
end $$;

select app.offer('public.sharewick_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function app.guard_own_shares() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_me constant text := app.my_email();
  v_was_mine constant boolean := tg_op = 'UPDATE' and lower(trim(old.email)) is not distinct from v_me;
  v_is_mine constant boolean := lower(trim(new.email)) is not distinct from v_me;
begin
  if v_me is not null and (v_was_mine or v_is_mine)
    and (new.shares > case tg_op when 'UPDATE' then old.shares else 0 end or tg_op = 'UPDATE' and v_was_mine <> v_is_mine and new.shares > 0)
    and not new.company_id = any (app.my_managed_companies()) and not app.is_new_company(new.company_id)
  then
    raise exception 'Nobody records shares of their own. Ask a workspace admin.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.guard_own_paper() returns trigger language plpgsql set search_path = '' as $$
declare v_company constant uuid := coalesce(new.company_id, old.company_id);
begin
  if app.my_email() in (lower(trim(to_jsonb(old) ->> tg_argv[0])), lower(trim(to_jsonb(new) ->> tg_argv[0])))
    and not v_company = any (app.my_managed_companies()) and not app.is_new_company(v_company)
  then
    raise exception 'Nobody records investments of their own. Ask a workspace admin.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function public.sharewick_holders(p_company_id uuid) returns setof public.sharewick_shareholders
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_all constant boolean := p_company_id = any (app.my_companies('ownership'));
  v_holder public.sharewick_shareholders;
begin
  if p_company_id = any (app.my_companies('records')) then
    return query select * from public.sharewick_shareholders where company_id = p_company_id;
    return;
  end if;
  for v_holder in
    select * from public.sharewick_shareholders where company_id = p_company_id and (v_sees_all
      or lower(email) = app.my_email() and p_company_id = any (app.my_member_companies()))
  loop
    v_holder.notes := null;
    if lower(v_holder.email) is distinct from app.my_email() then v_holder.email := null; end if;
    return next v_holder;
  end loop;
end $$;

select app.offer('public.sharewick_holders(uuid)', 'authenticated');

create or replace function app.keep_used_valuation() returns trigger language plpgsql set search_path = '' as $$
begin
  if (tg_op = 'DELETE' or (new.company_id, new.fmv_per_share, new.valuation_date) is distinct from (old.company_id, old.fmv_per_share, old.valuation_date))
    and not old.company_id = any (app.my_managed_companies()) and exists (
      select from public.sharewick_option_grants where company_id = old.company_id and grant_date >= old.valuation_date
        and coalesce(nullif(grant_date_fmv, 0), current_fmv) = old.fmv_per_share)
  then
    raise exception 'Grants rest on this valuation. Only workspace admins can change or delete it.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger vouch before insert or update of rate, base_currency, quote_currency on public.ledgra_fx_rates
  for each row execute function app.vouch_for_rate();

-- Who buys enters where a supplier is paid. Changing it takes the right to pay.
alter policy change on public.ledgra_contact_bank_details using (company_id = any ((select app.my_finance_companies('purchases.post'))::uuid[]));
alter policy remove on public.ledgra_contact_bank_details using (company_id = any ((select app.my_finance_companies('purchases.post'))::uuid[]));

create trigger guard before insert or update or delete on public.sharewick_option_grants
  for each row when (current_user = 'authenticated') execute function app.guard_grant();
create trigger keep_used before update or delete on public.sharewick_valuations
  for each row when (current_user = 'authenticated') execute function app.keep_used_valuation();

create trigger end_keys after delete on public.workspace_members for each row execute function app.end_keys_of();
create trigger end_keys_of_admin after update of role on public.workspace_members
  for each row when (app.role_rank(old.role) >= 3 and app.role_rank(new.role) < 3) execute function app.end_keys_of();

do $$
declare v_table regclass;
begin
  foreach v_table in array app.key_tables() loop
    execute format('create trigger end_orphaned before update of created_by on %s
      for each row when (new.created_by is null) execute function app.end_orphaned_key()', v_table);
    -- Those of admins who went before today.
    execute format('update %s k set expires_at = least(expires_at, now())
      where to_jsonb(k) -> ''permissions'' is distinct from ''["form"]'' and not exists (
        select from public.workspace_members m
        where m.workspace_id = k.workspace_id and m.user_id = k.created_by and app.role_rank(m.role) >= 3)', v_table);
  end loop;
end $$;

create trigger keep before delete on public.scrivana_documents
  for each row when (current_user = 'authenticated') execute function app.keep_written_document();

create trigger guard_pay_account before update or delete on public.ledgra_employees
  for each row when (current_user = 'authenticated') execute function app.guard_pay_account();
-- What the bank is told to pay is written by those who may pay.
alter policy add on public.ledgra_bank_files with check (company_id = any ((select app.my_finance_companies('payroll.post'))::uuid[]));
-- Whoever repays people enters their account where they haven't, and an admin changes what they entered.
create policy as_entered on public.ledgra_payout_accounts as restrictive for update to authenticated
  using ((select auth.uid()) in (user_id, created_by) or company_id = any ((select app.my_finance_companies('admin'))::uuid[]));
create policy as_entered_too on public.ledgra_payout_accounts as restrictive for delete to authenticated
  using ((select auth.uid()) in (user_id, created_by) or company_id = any ((select app.my_finance_companies('admin'))::uuid[]));

create trigger guard_own_shares before insert or update on public.sharewick_shareholders
  for each row execute function app.guard_own_shares();
create trigger guard_own before insert or update or delete on public.sharewick_safes
  for each row when (current_user = 'authenticated') execute function app.guard_own_paper('investor_email');
create trigger guard_own before insert or update or delete on public.sharewick_warrants
  for each row when (current_user = 'authenticated') execute function app.guard_own_paper('holder_email');

create trigger guard_exercise before update of status on public.sharewick_exercise_requests
  for each row when (new.status = 'approved' and old.status <> 'approved') execute function app.guard_exercise();

-- An approval is a colleague's: whoever asks themselves has asked nobody.
create policy of_others on public.scrivana_approvals as restrictive for insert to authenticated
  with check (approver_id <> (select auth.uid()));
