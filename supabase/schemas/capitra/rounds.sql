-- Rounds, their investors, and what happened with them. What was entered with an investor and what was logged since are
-- kept apart, each where it was written: sums are worked out of both, so that no order of writes can spoil them.

create or replace function app.capitra_stages() returns text[] language sql immutable set search_path = '' as $$
  select '{identified,researched,outreach_sent,first_meeting,partner_meeting,due_diligence,term_sheet,committed,wired}'::text[]
$$;

-- When each stage up to the present one was reached. Whoever is moved back has not reached the later ones.
create or replace function app.capitra_note_stage() returns trigger language plpgsql set search_path = '' as $$
declare v_place constant int := array_position(app.capitra_stages(), new.stage);
begin
  new.reached := (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(coalesce(new.reached, '{}'))
    where array_position(app.capitra_stages(), key) <= v_place);
  if not new.reached ? new.stage then
    new.reached := new.reached || jsonb_build_object(new.stage, app.workspace_day(new.workspace_id));
  end if;
  return new;
end $$;

-- Whether somebody was in touch, as in a call; a note or a wire alone is none.
create or replace function app.capitra_is_contact(p_activity public.capitra_activities) returns boolean
language sql immutable set search_path = '' as $$
  select p_activity.status = 'completed' and p_activity.type = any (
    '{email_sent,email_received,call,video_call,meeting,coffee,document,message,intro,commitment,term_sheet_received}'::text[])
$$;

-- The day of the last contact follows what was logged, and a follow-up that was due is done with it. A contact that is taken
-- back brings back both.
create or replace function app.capitra_note_contact() returns trigger language plpgsql set search_path = '' as $$
declare v_investor public.capitra_investors;
begin
  if tg_op <> 'INSERT' and app.capitra_is_contact(old) then
    update public.capitra_investors i set
      -- Another contact since has done it as well.
      next_follow_up_date = coalesce(next_follow_up_date, case when not exists (
        select from public.capitra_activities a
        where a.investor_id = i.id and a.workspace_id = i.workspace_id and a.id <> old.id and a.date >= old.ended_follow_up
          and app.capitra_is_contact(a)) then old.ended_follow_up end),
      last_contact_date = case when last_contact_date = old.date then greatest(old.former_contact, (
        select max(a.date) from public.capitra_activities a
        where a.investor_id = i.id and a.workspace_id = i.workspace_id and a.id <> old.id and app.capitra_is_contact(a)))
        else last_contact_date end
    where id = old.investor_id and workspace_id = old.workspace_id;
  end if;
  if tg_op = 'DELETE' then return old; end if;
  new.former_contact := null;
  new.ended_follow_up := null;
  if app.capitra_is_contact(new) then
    select * into v_investor from public.capitra_investors where id = new.investor_id and workspace_id = new.workspace_id for update;
    if v_investor.last_contact_date < new.date then new.former_contact := v_investor.last_contact_date; end if;
    if v_investor.next_follow_up_date <= new.date then new.ended_follow_up := v_investor.next_follow_up_date; end if;
    update public.capitra_investors set
      last_contact_date = greatest(last_contact_date, new.date),
      next_follow_up_date = case when next_follow_up_date > new.date then next_follow_up_date end
    where id = v_investor.id
      and (last_contact_date is null or last_contact_date < new.date or next_follow_up_date <= new.date);
  end if;
  return new;
end $$;

-- Both come from one device, each in its own time: a contact may be stored before its investor.
create or replace function app.capitra_find_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  new.last_contact_date := greatest(new.last_contact_date, (
    select max(a.date) from public.capitra_activities a
    where a.investor_id = new.id and a.workspace_id = new.workspace_id and app.capitra_is_contact(a)));
  return new;
end $$;

-- What somebody promised and sent. The newest commitment that was logged stands in place of what was promised before, and
-- each wire is added to what was entered. `loggedMoney.ts` works out the same before it is stored.
create or replace function app.capitra_count_money() returns trigger language plpgsql set search_path = '' as $$
begin
  select
    coalesce((array_agg(a.amount order by a.date desc, a.created_at desc, a.id) filter (where a.type = 'commitment'))[1], new.committed_amount),
    coalesce(sum(a.amount) filter (where a.type = 'wire_received') + coalesce(new.wired_amount, 0), new.wired_amount)
  into new.committed_total, new.wired_total
  from public.capitra_activities a
  where a.investor_id = new.id and a.workspace_id = new.workspace_id and a.amount is not null;
  return new;
end $$;

-- Counts anew whose money was logged, corrected or taken back. Whoever comes second waits, and finds what the first wrote.
create or replace function app.capitra_note_money() returns trigger language plpgsql set search_path = '' as $$
begin
  if coalesce(old.amount, new.amount) is null then return null; end if;
  update public.capitra_investors set committed_total = null, wired_total = null
  where id in (old.investor_id, new.investor_id) and workspace_id in (old.workspace_id, new.workspace_id);
  return null;
end $$;

-- The next round begins at nothing. Investors come along from the first stage, without their amounts; what happened with them
-- stays with the round in which it happened.
create or replace function public.begin_capitra_round(p_workspace_id uuid, p_round jsonb, p_investors uuid[] default '{}') returns uuid
language plpgsql set search_path = '' as $$
declare v_id uuid;
begin
  perform set_config('app.is_quiet', 'on', true);
  insert into public.capitra_rounds (
    workspace_id, name, type, status, target_amount, pre_money_valuation, post_money_valuation, min_check_size, max_check_size,
    start_date, target_close_date, currency, notes, details)
  select p_workspace_id, r.name, coalesce(r.type, ''), 'active', coalesce(r.target_amount, 0), r.pre_money_valuation,
    r.post_money_valuation, r.min_check_size, r.max_check_size, coalesce(r.start_date, app.workspace_day(p_workspace_id)),
    r.target_close_date, coalesce(r.currency, app.company_currency(p_workspace_id), 'USD'), coalesce(r.notes, ''), coalesce(r.details, '{}')
  from jsonb_populate_record(null::public.capitra_rounds, p_round) r
  returning id into v_id;
  insert into public.capitra_investors (
    workspace_id, round_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details)
  select i.workspace_id, v_id, i.name, firm, title, email, phone, i.type, warmth, thesis_fit_score,
    -- Amounts of another currency would say something else here.
    case when own.currency = former.currency then i.check_size_min end, case when own.currency = former.currency then i.check_size_max end,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, i.notes, owner_id,
    -- The rest of it is of their money in the round before.
    case when i.details ? 'legalEntity' then jsonb_build_object('legalEntity', i.details -> 'legalEntity') else '{}' end
  from public.capitra_investors i
  join public.capitra_rounds former on former.id = i.round_id and former.workspace_id = i.workspace_id
  join public.capitra_rounds own on own.id = v_id
  where i.id = any (p_investors) and i.workspace_id = p_workspace_id and i.deleted_at is null;
  return v_id;
end $$;
select app.offer('public.begin_capitra_round(uuid,jsonb,uuid[])', 'authenticated');

-- Letters and the data room of a round that goes on are in the company's new name, unless the round has one of its own.
create or replace function app.capitra_rename_company() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.capitra_rounds set details = details || jsonb_build_object('company', new.name)
  where workspace_id = new.id and status = 'active' and details ->> 'company' = old.name;
  return null;
end $$;
