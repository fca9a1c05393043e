-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    -- What is corrected in the deal afterwards is so in its holding, too, unless somebody has entered something else there.
    update public.purselo_holdings h set
      invested_amount = case when invested_amount = old.check_size then new.check_size else invested_amount end,
      -- The money that came back is the same, and so another multiple of what was paid.
      moic = case when status = 'exited' and invested_amount = old.check_size and least(old.check_size, new.check_size) > 0
        then moic * old.check_size / new.check_size else moic end,
      round_type = case when round_type = old.round_type then new.round_type else round_type end,
      sector = case when sector = old.sector then new.sector else sector end,
      company_id = case when company_id is not distinct from old.company_id then new.company_id else company_id end,
      company_name = case when company_name = app.purselo_name_of(old)
        then app.purselo_name_of(new) else company_name end
    where h.workspace_id = new.workspace_id and h.deal_id = new.id
      and (new.check_size, new.round_type, new.sector, new.company_id, new.company_name, new.title)
        is distinct from (old.check_size, old.round_type, old.sector, old.company_id, old.company_name, old.title);
  end if;
  if new.outcome = 'invested' and (tg_op = 'INSERT' or old.outcome <> 'invested') then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, app.purselo_name_of(new), new.sector, new.round_type,
      new.check_size, (new.closed_at at time zone app.workspace_zone(new.workspace_id))::date)
    on conflict (workspace_id, deal_id) do nothing;
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' and new.outcome <> 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
