-- Writes what rules decided. A line that someone else has taken on meanwhile is left to them, so two runs at
-- once never do a line twice.
--
-- p_items: a list of txn_id, rule_id, reason; and for a rule that posts, lines, the journal lines.
create or replace function app.apply_bank_rules(p_company_id uuid, p_items jsonb, p_source text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i record;
  r public.ledgra_bank_rules;
  v public.ledgra_bank_transactions;
  v_applied int := 0;
  v_skipped int := 0;
  v_posted int := 0;
  v_failed int := 0;
  v_error text;
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if jsonb_array_length(p_items) > 500 then raise exception 'At most 500 lines are classified at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for i in select x.* from jsonb_array_elements(p_items) item
    cross join lateral jsonb_to_record(item) x (txn_id uuid, rule_id uuid, reason text, lines jsonb)
  loop
    begin
      select * into r from public.ledgra_bank_rules where id = i.rule_id and company_id = p_company_id;
      v := app.take_bank_line(i.txn_id);
      if r.id is null or v.company_id <> p_company_id or v.status not in ('uncategorized', 'ai_suggested') then
        v_skipped := v_skipped + 1;
        continue;
      end if;
      update public.ledgra_bank_transactions set contra_account_id = nullif(r.actions ->> 'contra_account_id', '')::uuid,
        contact_id = nullif(r.actions ->> 'contact_id', '')::uuid, tax_rate_id = nullif(r.actions ->> 'tax_rate_id', '')::uuid,
        classification_notes = nullif(trim(r.actions ->> 'notes'), ''), classification_source = 'rule', status = 'categorized',
        categorized_at = now(), categorized_by = auth.uid()
      where id = v.id;
      insert into public.ledgra_bank_rule_applications (company_id, rule_id, transaction_id, actions_taken, reason, source)
      values (p_company_id, r.id, v.id, r.actions, i.reason, p_source);
      v_applied := v_applied + 1;
    exception when others then
      v_skipped := v_skipped + 1;
      v_error := coalesce(v_error, sqlerrm);
      continue;
    end;
    continue when not r.auto_create_journal;
    begin
      perform app.require_finance(p_company_id, 'banking.post');
      if i.lines is null then raise exception 'Its tax rate has no account for this direction.'; end if;
      perform app.post_bank_line(v.id, i.lines, null, null, r.actions ->> 'notes');
      v_posted := v_posted + 1;
    exception when others then
      v_failed := v_failed + 1;
      v_error := coalesce(v_error, sqlerrm);
    end;
  end loop;
  return jsonb_build_object('applied', v_applied, 'skipped', v_skipped, 'posted', v_posted, 'postFailed', v_failed, 'error', v_error);
end $$;

create or replace function app.await_bank_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-bank-rules', jsonb_build_object('schedule_id', new.id, 'lane', new.company_id),
    new.next_due_at, new.id || ' ' || new.next_due_at || ' ' || clock_timestamp());
  return null;
end $$;

-- For the server: a scheduled run may do what the person may who set it up.
create or replace function public.ledgra_apply_scheduled_rules(p_schedule_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_rules_schedule := (select s from public.ledgra_rules_schedule s where id = p_schedule_id);
  v_claims constant text := current_setting('request.jwt.claims', true);
  v_result jsonb;
begin
  perform set_config('request.jwt.claims', jsonb_build_object('sub', v.created_by, 'role', 'authenticated')::text, true);
  v_result := app.apply_bank_rules(v.company_id, p_items, 'scheduled');
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_result;
end $$;
select app.offer('public.ledgra_apply_scheduled_rules(uuid,jsonb)', 'service_role');

-- How often each rule was applied, and when last: counted here, past any limit of rows.
create or replace function public.ledgra_bank_rule_stats(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return (select coalesce(jsonb_agg(jsonb_build_object('rule_id', rule_id, 'applied_count', count, 'last_applied_at', last)), '[]') from (
    select rule_id, count(*) as count, max(applied_at) as last from public.ledgra_bank_rule_applications
    where company_id = p_company_id group by 1) s);
end $$;
select app.offer('public.ledgra_bank_rule_stats(uuid)', 'authenticated');

-- A rule posts in the name of whoever runs it or planned its runs. So it is written by people who may post themselves.
create or replace function app.guard_posting_rule() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.auto_create_journal then perform app.require_finance(new.company_id, 'banking.post'); end if;
  return new;
end $$;
