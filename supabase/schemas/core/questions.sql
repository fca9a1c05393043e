-- What the core can't know of apps, it asks them. An app answers by a row, with a function of its own that gets what the
-- question is about and gives what it knows, both as JSON; null says nothing:
--   opens_to_guest  {workspace_id}: true where it holds something for the caller, who is a guest
--   list_for_guest  {workspace_id, list}: true where the caller, who is a guest, may read rows of that list
--   keeps_guest     {workspace_id, user_id}: true where somebody who is taken out stays on as a guest
--   invites         {}: writes the invitations that wait for the caller because of their address
--   invited_to      an invitation: the name of what it leads to
--   signed_papers   {agreements: [{id, custom_fields}]} that all have signed: by their ids, what has no other signed copy than
--                   one of these, such as "a contract"
--   named_things    {workspace_id}: [{id, name, created_at}] of what gives a workspace its name
--   held_back       {}: workspaces in which the caller makes no keys, since something there is closed to them
--   without_guests  {}: those in which the caller knows no guests
--   password_set    {user_id}: somebody else is about to set this person's password, and could then sign in as them
--   under_admins    {}: those in which the caller knows only whoever runs them
create or replace function app.answer(p_question text, p_app text, p_function text) returns void language plpgsql set search_path = '' as $$
begin
  perform format('%s(jsonb)', p_function)::regprocedure;
  insert into app.answers (question, app, function) values (p_question, p_app, p_function);
end $$;

create or replace function app.ask(p_question text, p_about jsonb default '{}') returns table (app text, answer jsonb)
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in select a.app, a.function from app.answers a where question = p_question order by place loop
    app := v.app;
    execute format('select %s($1)', v.function) into answer using p_about;
    if answer is not null then return next; end if;
  end loop;
end $$;

-- The workspaces that apps name in answer to a question.
create or replace function app.ask_where(p_question text) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct id::uuid), '{}') from app.ask(p_question) a cross join jsonb_array_elements_text(a.answer) id
$$;

create or replace function app.asked_ids(p_records jsonb) returns uuid[] language sql immutable set search_path = '' as $$
  select array(select (r ->> 'id')::uuid from jsonb_array_elements(p_records) r)
$$;
