-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, app.people_day(new.workspace_id)) end;
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if tg_op = 'UPDATE' and old.sharewick_shareholder_id is distinct from new.sharewick_shareholder_id then
    -- Somebody else's, as it turns out: it vests on.
    update public.sharewick_option_grants set termination_date = null, hr_last_day = null
    where shareholder_id = old.sharewick_shareholder_id and termination_date = hr_last_day
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id)
      and app.service_ends(shareholder_id, grant_date) is null;
  end if;
  -- Each grant looks up its last day anew. Most people hold nothing.
  if new.sharewick_shareholder_id is not null then
    update public.sharewick_option_grants g set shareholder_id = g.shareholder_id
    from public.sharewick_shareholders h, public.sharewick_companies c
    where h.id = g.shareholder_id and c.id = g.company_id and c.workspace_id = new.workspace_id and g.archived_at is null
      and (h.id = new.sharewick_shareholder_id or lower(trim(h.email)) = (
        select lower(trim(email)) from public.sharewick_shareholders where id = new.sharewick_shareholder_id and trim(email) <> ''))
      and app.service_ends(h.id, g.grant_date) is distinct from coalesce(g.hr_last_day, 'infinity');
  end if;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and workspace_id = new.workspace_id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and workspace_id = new.workspace_id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) or new.hire_date is not distinct from old.hire_date then return new; end if;
  end if;

  -- A link may name any id; only holders of the same workspace are told about.
  select h.* into v_holder from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  where h.id = new.sharewick_shareholder_id and c.workspace_id = new.workspace_id;
  -- Without a link the company is only clear where the workspace has just one.
  select coalesce(v_holder.company_id, case when count(*) = 1 then (array_agg(c.id))[1] end) into v_company
  from public.sharewick_companies c where c.workspace_id = new.workspace_id;

  insert into public.sharewick_crewden_sync_events (
    workspace_id, company_id, event_type, shareholder_id, employee_id, payload)
  values (
    new.workspace_id, v_company, case when v_leaves then 'termination_pte' else 'new_hire' end, v_holder.id, new.id,
    jsonb_build_object(
      'employee_name', new.first_name || ' ' || new.last_name,
      'job_title', new.job_title,
      'email', new.email,
      'hire_date', new.hire_date,
      'termination_date', v_last_day,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

create or replace function app.link_people_events() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_crewden_sync_events e set
    shareholder_id = h.id,
    company_id = coalesce(h.company_id, e.company_id),
    payload = e.payload || jsonb_build_object('shareholder_name', h.name)
  from (select new.sharewick_shareholder_id as id) l
  left join (public.sharewick_shareholders h
    join public.sharewick_companies c on c.id = h.company_id and c.workspace_id = new.workspace_id) on h.id = l.id
  where e.employee_id = new.id and e.workspace_id = new.workspace_id and e.status = 'pending';
  return new;
end $$;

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

create or replace function app.keep_paid_here() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.crewden_employees h join public.ledgra_companies c on c.workspace_id = h.workspace_id
    where h.id = new.crewden_id and c.id = new.company_id)
  then
    raise exception 'This person doesn''t work here.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

update public.ledgra_employees e set crewden_id = null
where crewden_id is not null and not exists (
  select from public.crewden_employees h join public.ledgra_companies c on c.workspace_id = h.workspace_id
  where h.id = e.crewden_id and c.id = e.company_id);
create trigger keep_paid_here before insert or update of crewden_id on public.ledgra_employees for each row
  when (new.crewden_id is not null) execute function app.keep_paid_here();
