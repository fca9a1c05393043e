-- Any name with the id of an own workspace in it opened a private channel. Whoever gave a new workspace the id of somebody else's
-- board or page heard what people did there.
drop policy members_hear on realtime.messages;
drop policy members_speak on realtime.messages;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.topic_workspace();

create or replace function app.guard_account() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := case when tg_op = 'INSERT' then new.company_id else old.company_id end;
  v_lines bigint;
begin
  if not app.has_finance_company(v_company) then return coalesce(new, old); end if;
  perform app.lock_books(v_company);
  if exists (select from public.ledgra_company_locks where company_id = v_company and coa_locked) then
    raise exception 'The chart of accounts is locked. Unlock it to change its accounts.' using errcode = 'PT409';
  end if;

  if tg_op = 'DELETE' then
    if old.is_system then
      raise exception 'System accounts cannot be deleted — archive instead.' using errcode = '23514';
    elsif exists (select from public.ledgra_accounts where parent_account_id = old.id) then
      raise exception 'Move or delete child accounts first.' using errcode = '23514';
    end if;
    v_lines := app.count_account_lines(old.id);
    if v_lines > 0 then
      raise exception 'Account is used by % journal line%. Archive it instead to preserve history.',
        v_lines, case when v_lines = 1 then '' else 's' end using errcode = '23514';
    end if;
    return old;
  end if;

  new.code := nullif(trim(new.code), '');
  new.name := trim(new.name);
  -- Or one would first stop being a system account, and then go.
  if tg_op = 'UPDATE' then new.is_system := old.is_system; end if;
  if tg_op = 'UPDATE' and new.account_type <> old.account_type and app.count_account_lines(old.id) > 0 then
    raise exception '"%" is posted to, so its type stays.', old.name using errcode = '23514';
  end if;
  if tg_op = 'UPDATE' and new.parent_account_id <> new.id and exists (
    with recursive above as (
      select id, parent_account_id from public.ledgra_accounts where id = new.parent_account_id
      union
      select a.id, a.parent_account_id from public.ledgra_accounts a join above on a.id = above.parent_account_id
    ) select from above where id = new.id
  ) then
    raise exception 'Cannot move into a descendant.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.guard_bank_line() returns trigger language plpgsql set search_path = '' as $$
declare
  v_told constant text[] := '{bank_account_id,date,amount,txn_type,contra_account_id,contact_id,tax_rate_id,status}';
  v_written constant text[] := '{journal_entry_id,matched_to,from_books,is_taken_back,transfer_id,reconciliation_report_id,told_balance,feed_imported}';
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case tg_op when 'INSERT' then '{"from_books": false, "is_taken_back": false, "feed_imported": false}' else to_jsonb(old) end;
begin
  if tg_op = 'DELETE' then
    if old.journal_entry_id is not null or old.matched_to is not null then
      raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
    end if;
    return old;
  elsif exists (select from unnest(v_written) c where v_new ->> c is distinct from v_old ->> c)
    or new.status in ('posted', 'reconciled') and new.status is distinct from v_old ->> 'status'
  then
    raise exception 'A line is posted, matched and signed off by the functions for it.' using errcode = '42501';
  elsif (new.journal_entry_id is not null or new.matched_to is not null)
    and exists (select from unnest(v_told) c where v_new ->> c is distinct from v_old ->> c)
  then
    raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.expense_for_change(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  if e.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;
  perform app.lock_books(e.company_id);
  select * into e from public.ledgra_expenses where id = p_id for update;
  -- What somebody is still writing up is there for them alone.
  if e.id is null or e.submitted_at is null and e.status = 'pending' and e.submitted_by <> auth.uid() then
    raise exception 'Expense not found' using errcode = 'PT404';
  end if;
  return e;
end $$;

create or replace function public.ledgra_link_expense(p_expense_id uuid, p_project_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid;
begin
  select company_id into v_company from public.ledgra_expenses where id = p_expense_id for update;
  perform app.require_finance(v_company, 'purchases.edit');
  perform app.expense_for_change(p_expense_id);
  if p_project_id is not null and not exists (select from public.ledgra_projects where id = p_project_id and company_id = v_company) then
    raise exception 'This project no longer exists.' using errcode = 'PT404';
  end if;
  update public.ledgra_expenses set project_id = p_project_id where id = p_expense_id;
end $$;

select app.offer('public.ledgra_link_expense(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- What a notary did, and who filled in a form, tells as much of an agreement as the agreement: they are closed together.
create policy of_session on public.inkseal_notary_journal as restrictive to authenticated
  using (session_id is null or session_id in (select id from public.inkseal_notarization_sessions));
create policy of_document on public.patternly_public_link_submissions as restrictive to authenticated
  using (generated_document_id is null or generated_document_id in (select id from public.patternly_generated_documents));
