-- Companies and people around a fund, and what happened with them.

-- Deals, people and holdings bear the name that their company has now.
create or replace function app.purselo_take_name() returns trigger language plpgsql set search_path = '' as $$
begin
  new.company_name := coalesce((
    select name from public.purselo_companies where id = new.company_id and workspace_id = new.workspace_id), new.company_name);
  return new;
end $$;

create or replace function app.purselo_give_name() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.purselo_deals set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  update public.purselo_people set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  update public.purselo_holdings set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  return null;
end $$;

-- Whether somebody was in touch; a note alone is none.
create or replace function app.purselo_is_contact(p_activity public.purselo_activities) returns boolean
language sql stable set search_path = '' as $$
  select p_activity.type in ('call', 'email', 'meeting', 'intro_made') and p_activity.scheduled_at <= now()
$$;

-- The last contact with somebody follows what was logged, and what is taken back.
create or replace function app.purselo_note_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op <> 'INSERT' and app.purselo_is_contact(old) then
    update public.purselo_people p set last_contacted = (
      select max(a.scheduled_at) from public.purselo_activities a
      where a.workspace_id = p.workspace_id and a.person_id = p.id and app.purselo_is_contact(a))
    where id = old.person_id and workspace_id = old.workspace_id and last_contacted = old.scheduled_at;
  end if;
  if tg_op <> 'DELETE' and app.purselo_is_contact(new) then
    update public.purselo_people set last_contacted = new.scheduled_at
    where id = new.person_id and workspace_id = new.workspace_id and (last_contacted is null or last_contacted < new.scheduled_at);
  end if;
  return null;
end $$;

-- Both come from one device, each in its own time: a contact may be stored before its person.
create or replace function app.purselo_find_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  new.last_contacted := greatest(new.last_contacted, (
    select max(a.scheduled_at) from public.purselo_activities a
    where a.workspace_id = new.workspace_id and a.person_id = new.id and app.purselo_is_contact(a)));
  return new;
end $$;
